import { Coins } from "lucide-react";
import { useEffect, useState } from "react";
import { apiGet, errorText } from "../../api/api-client";
import { useAppSettings } from "../../page-kit/app-settings";
import { OUTSIDE_PAGES } from "../../settings/cards/outside-links";
import { Button } from "../../ui/button";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";

const REFRESH_MS = 60_000;

interface Credits {
  /** The last balance that was known, also after a later failure. */
  balance: number | null;
  loading: boolean;
  error: string | null;
}

export function StabilityCreditsGate() {
  const { cloudGenerationEnabled, stabilityConfigured } = useAppSettings().settings;
  return cloudGenerationEnabled && stabilityConfigured ? <StabilityCreditsChip /> : null;
}

function StabilityCreditsChip() {
  return <StabilityCreditsLink {...useStabilityCredits()} />;
}

function StabilityCreditsLink({ balance, loading, error }: Credits) {
  const amount = error
    ? undefined
    : balance?.toLocaleString(undefined, { maximumFractionDigits: 2 });
  const text = amount ?? (error ? "Credits unavailable" : "Loading credits…");
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button asChild variant="outline" size="xs" className="no-drag group mr-1 tabular-nums">
          <a
            href={OUTSIDE_PAGES.stabilityBilling}
            target="_blank"
            rel="noreferrer"
            aria-label={`Stability: ${amount ? `${amount} credits` : text}. Open billing`}
            aria-busy={loading}
          >
            <Coins />
            {text}
            {amount && (
              <span className="-mr-1 max-w-0 overflow-hidden transition-all group-hover:mr-0 group-hover:max-w-20 group-focus-visible:mr-0 group-focus-visible:max-w-20">
                credits
              </span>
            )}
          </a>
        </Button>
      </TooltipTrigger>
      <TooltipContent side="bottom">{error ?? "Manage Stability credits"}</TooltipContent>
    </Tooltip>
  );
}

function useStabilityCredits() {
  const [credits, setCredits] = useState<Credits>({ balance: null, loading: true, error: null });

  useEffect(() => {
    let request: AbortController | undefined;
    function refresh() {
      request?.abort();
      request = new AbortController();
      const { signal } = request;
      const update = (change: Partial<Credits>) => {
        if (!signal.aborted) setCredits((known) => ({ ...known, ...change }));
      };
      update({ loading: true, error: null });
      apiGet<{ credits: number }>("/api/settings/stability/credits", { signal }).then(
        (answer) => update({ loading: false, balance: answer.credits }),
        (failure) =>
          update({
            loading: false,
            error: errorText(failure, "Stability credits could not be loaded."),
          }),
      );
    }

    refresh();
    const timer = setInterval(refresh, REFRESH_MS);
    window.addEventListener("focus", refresh);
    return () => {
      request?.abort();
      clearInterval(timer);
      window.removeEventListener("focus", refresh);
    };
  }, []);

  return credits;
}
