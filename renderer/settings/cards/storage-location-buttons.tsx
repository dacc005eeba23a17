import type { StorageLocationSettingsView } from "../../../shared/storage-location";
import type { StorageMoveKind } from "../../page-kit/storage-move";
import { Button } from "../../ui/button";

interface StorageLocationButtonsProps {
  view: StorageLocationSettingsView;
  disabled: boolean;
  busy: boolean;
  busyLabel: string;
  onMove(kind: StorageMoveKind): unknown;
}

export function StorageLocationButtons(props: StorageLocationButtonsProps) {
  const { view, disabled, busy, busyLabel, onMove } = props;
  const awayFromDefault = view.preference === "custom" || view.pendingDefaultMove;
  const button = (kind: StorageMoveKind) =>
    ({ size: "sm", disabled, busy, onClick: () => onMove(kind) }) as const;
  return (
    <div className="flex flex-wrap gap-2">
      {awayFromDefault && !view.activeLocationAvailable && (
        <Button variant="secondary" {...button("abandon")}>
          Use Default Folder
        </Button>
      )}
      {awayFromDefault && (
        <Button variant="secondary" {...button("reset")}>
          {view.pendingDefaultMove ? "Retry copy" : "Reset to Default"}
        </Button>
      )}
      <Button {...button("select")}>{busy ? busyLabel : "Change location"}</Button>
    </div>
  );
}
