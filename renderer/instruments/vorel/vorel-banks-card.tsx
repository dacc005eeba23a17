/*
 * Draws a rack card with a row for each bank and two buttons for the session as a whole. It holds
 * no state: rows and locks come from the controller's description, and a click only calls a
 * controller method. What came of the click shows once the controller describes itself anew.
 */
import { FileMusic, RefreshCw, RotateCcw, Save } from "lucide-react";
import type { VorelBankView } from "../../../shared/instruments/vorel-banks";
import { cn } from "../../ui/class-names";
import { formatBytes } from "../../ui/format-bytes";
import { IconButton, InstrumentButton } from "../controls/buttons";
import type { VorelViewAdapter } from "./vorel-controller";
import { RackCard } from "./vorel-rack";

export function VorelBanksCard({ state, actions }: VorelViewAdapter) {
  // Locked also while there is no live session, since the requests behind both buttons name the
  // session they act on.
  const wide = { variant: "outline", size: "sm", disabled: state.sessionLocked } as const;
  return (
    <RackCard icon={Save} title="Memory banks" note="Model-specific · atomic">
      <ul className="divide-y divide-(--instrument-outline-7)">
        {state.banks.map((bank) => (
          <VorelBankRow key={bank.slot} bank={bank} state={state} actions={actions} />
        ))}
      </ul>
      <div className="grid grid-cols-2 gap-2">
        <InstrumentButton {...wide} onClick={() => actions.factoryReset()}>
          <RefreshCw />
          Factory reset
        </InstrumentButton>
        <InstrumentButton {...wide} onClick={() => actions.prefillAudio()}>
          <FileMusic />
          Audio prefill · 28s
        </InstrumentButton>
      </div>
    </RackCard>
  );
}

/**
 * Saving needs only a session, while loading also needs an occupied bank. Slots count from 0 and
 * names from 1, so slot 0 is "Bank 1", in step with the controller's action names.
 */
function VorelBankRow({ bank, state, actions }: VorelViewAdapter & { bank: VorelBankView }) {
  const name = `Bank ${bank.slot + 1}`;
  return (
    <li className="flex items-center gap-1">
      <span
        className={cn(
          "mr-2 ml-1 size-1.5 rounded-full bg-(--instrument-content-25)",
          bank.occupied &&
            "bg-(--instrument-active-indicator) shadow-[0_0_8px_var(--instrument-active-indicator)]",
          bank.invalid && "bg-amber-400",
        )}
      />
      <span className="font-medium">{name}</span>
      <span className="mr-2 ml-auto text-(--instrument-content-55) tabular-nums">
        {statusOf(bank)}
      </span>
      <IconButton
        icon={Save}
        size="icon-sm"
        label={`Save ${name}`}
        disabled={state.sessionLocked}
        onClick={() => actions.saveBank(bank.slot)}
      />
      <IconButton
        icon={RotateCcw}
        size="icon-sm"
        label={`Load ${name}`}
        disabled={state.sessionLocked || !bank.occupied}
        onClick={() => actions.loadBank(bank.slot)}
      />
    </li>
  );
}

function statusOf({ invalid, occupied, byteSize }: VorelBankView) {
  // Goes first, so an invalid bank shows this even when it is occupied and has a size.
  if (invalid) return "Invalid · Save to replace";
  // A size of 0 isn't null and is still formatted.
  return occupied && byteSize !== null ? formatBytes(byteSize) : "Empty";
}
