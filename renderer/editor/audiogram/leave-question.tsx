import { useEffect, useRef, useState } from "react";
import type { HeldNavigation } from "../../page-kit/leave-guard";
import { usePresetLeaveGuard } from "../../page-kit/preset-guard";
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../../ui/alert-dialog";
import { Button } from "../../ui/button";
import type { AudiogramExport } from "./use-audiogram-export";

/** While a video is being made, a navigation asks first, and a closing window cancels it. */
export function AudiogramLeaveQuestion({ state, cancel }: Omit<AudiogramExport, "start">) {
  const { registerRunningWork } = usePresetLeaveGuard();
  const held = useRef<HeldNavigation>(null);
  const [asking, setAsking] = useState(false);
  const underWay = "progress" in state;
  const cancelling = state.status === "cancelling";

  function takeHeld() {
    const navigation = held.current;
    held.current = null;
    return navigation;
  }

  function stay() {
    takeHeld()?.reset();
    setAsking(false);
  }

  async function leave() {
    const navigation = takeHeld();
    await cancel();
    navigation?.proceed();
  }

  useEffect(() => {
    if (!underWay) return;
    const unregister = registerRunningWork({
      cancel,
      askAbout(navigation) {
        held.current = navigation;
        setAsking(true);
      },
    });
    return () => {
      unregister();
      // An export that ends by itself takes its question along.
      stay();
    };
  }, [underWay, cancel, registerRunningWork]);

  return (
    <AlertDialog open={asking} onOpenChange={() => cancelling || stay()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Cancel the audiogram export?</AlertDialogTitle>
          <AlertDialogDescription>
            Tolmira must cancel and remove the partial video before leaving this page.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel asChild>
            <Button variant="outline" disabled={cancelling}>
              Stay here
            </Button>
          </AlertDialogCancel>
          <Button variant="destructive" busy={cancelling} onClick={leave}>
            Cancel export and leave
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
