import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { useHistoryEntry } from "../page-kit/places";

interface KeptForm<Form> {
  form: Form;
  adoptedTake: string | null;
}

/** The form as the user left it, where Back has led to it again, and the take that it has adopted. */
export function useKeptForm<Form extends object>() {
  const entry = useHistoryEntry<KeptForm<Form>>();
  const [form] = useState(entry.form);
  return { form, adoptedTake: useRef(entry.adoptedTake ?? null) };
}

/** Keeps the form in its history entry. `form` stays the same object while it says the same. */
export function useFormKeeping<Form extends object>(
  form: Form,
  adoptedTake: RefObject<string | null>,
  /** A take's page with a preset begins anew, or what was discarded would come back. */
  isWanted: boolean,
) {
  const entry = useHistoryEntry<KeptForm<Form>>();
  const keep = useEffectEvent(() => {
    entry.form = isWanted ? form : undefined;
    entry.adoptedTake = isWanted ? adoptedTake.current : null;
  });
  // Only with the form: a preset that is let go of on the way out leaves what was discarded behind.
  useEffect(() => keep(), [form]);
}

/** Once per key, so that a poll which brings the same take again overwrites no edits. */
export function useAdoption(
  key: string | null,
  adoptedTake: RefObject<string | null>,
  onAdopt: () => void,
) {
  const adopt = useEffectEvent(onAdopt);
  useEffect(() => {
    if (key === null || key === adoptedTake.current) return;
    adoptedTake.current = key;
    adopt();
  }, [key, adoptedTake]);
}
