/*
 * Draws the first setup step: a row for each store with its location and free space, and a footer
 * that says what the plan will download. The rows read and move the stores through the app
 * settings, while the amounts come from the onboarding plan. A move changes only the first of
 * these directly, so the setup status is asked for again after it.
 */
import { Boxes, Library } from "lucide-react";
import type { OnboardingPlan } from "../../../shared/onboarding";
import { useAppSettings } from "../../page-kit/app-settings";
import { useOnboarding } from "../../page-kit/onboarding";
import { formatBytes } from "../../ui/format-bytes";
import { ROW_TINTS, SettingsList, SettingsRow } from "../cards/settings-row";
import { StorageLocationButtons } from "../cards/storage-location-buttons";
import { StepButton, StepFooter } from "./step-footer";

/**
 * `as const` keeps `store` as the literal "model" or "library" instead of a string. That lets
 * `StoreRow` build a settings key from it that the type checker knows: "model" gives
 * `modelStorage`.
 */
const STORES = [
  { store: "model", title: "Models", icon: Boxes, tint: ROW_TINTS.models },
  { store: "library", title: "Library", icon: Library, tint: ROW_TINTS.provider },
] as const;

interface StorageStepProps {
  plan: OnboardingPlan;
  /**
   * Holds back Continue alone. The rows take their own disabled state from the shared hooks.
   */
  blocked: boolean;
  onContinue(): void;
}

/**
 * A plan with bytes to download shows the amounts, whether or not it is supported. At 0 bytes a
 * supported plan says that the models are installed, and an unsupported one leaves the line empty,
 * because React renders nothing for `false`.
 */
export function StorageStep({ plan, blocked, onContinue }: StorageStepProps) {
  const { standInModels } = useAppSettings().settings;
  return (
    <>
      <SettingsList>
        {STORES.map((entry) => (
          <StoreRow key={entry.store} {...entry} />
        ))}
      </SettingsList>
      <StepFooter>
        <div className="flex min-w-0 flex-1 basis-72 flex-col gap-0.5 tabular-nums">
          <p className="font-medium">{plan.models.map(({ name }) => name).join(" + ")}</p>
          {plan.supported && standInModels && (
            <p className="help-text">
              This build has stand-ins for these models: a synthesiser makes the sound.
            </p>
          )}
          <p className="help-text">
            {plan.downloadBytes > 0
              ? `${formatBytes(plan.downloadBytes)} to download · ${formatBytes(plan.requiredModelBytes)} free needed for models`
              : plan.supported && "Your models are already installed."}
          </p>
          <p className="help-text">Keep another 2 GB free for generated audio.</p>
        </div>
        <StepButton disabled={blocked} onClick={onContinue}>
          Continue
        </StepButton>
      </StepFooter>
    </>
  );
}

function StoreRow({ store, title, icon, tint }: (typeof STORES)[number]) {
  // `movingStorage` doesn't say which store moves, so a move of either makes the buttons of both
  // rows busy.
  const { settings, loading, movingStorage, startStorageMove } = useAppSettings();
  // `refresh` is chained with `then`, so it waits for the promise of the move and is skipped if
  // that rejects.
  const { requesting, refresh } = useOnboarding();
  // This is read while the settings still load, so it has to hold a value by then. The free space
  // is only made invisible during that time, which keeps its room in the row.
  const view = settings[`${store}Storage`];
  return (
    <section aria-label={`${title} storage`}>
      <SettingsRow
        icon={icon}
        iconClassName={tint}
        title={title}
        description={
          <>
            <span className="block font-mono text-foreground text-xs/5">{view.activeLocation}</span>
            <span className={loading ? "invisible" : "tabular-nums"}>
              {formatBytes(view.freeBytes)} free
              {!view.activeLocationAvailable && " · Location unavailable"}
            </span>
          </>
        }
        control={
          <StorageLocationButtons
            view={view}
            disabled={loading || requesting}
            busy={movingStorage}
            busyLabel="Updating…"
            // What is left to download depends on what the new place holds.
            onMove={(kind) => startStorageMove(store, kind).then(refresh)}
          />
        }
      />
    </section>
  );
}
