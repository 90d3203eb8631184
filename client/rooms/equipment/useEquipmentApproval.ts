import { useEffect, useState } from "react";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { describeRoomError } from "../app/roomErrorTexts.ts";
import { roomBridgeRequest } from "../app/roomHost.ts";

const CHECK_PAUSE_MS = 2000;
const CODE_MS = 300_000;

/** An administrator of the space lets this change happen, by the code that stands here. */
export function useEquipmentApproval(onError: (text: string) => void) {
  const [approval, setApproval] = useState<{ id: string; code: string } | null>(null);
  const [isApproved, setApproved] = useState(false);
  const [busy, setBusy] = useState(false);
  const id = approval?.id;

  useEffect(() => {
    if (id === undefined || isApproved) return;
    const shownAt = performance.now();
    const task = startPeriodicTask(async (signal) => {
      try {
        const { approved } = await roomBridgeRequest("configuration-status", { id });
        if (signal.aborted) return;
        setApproved(approved);
        // Nobody can enter it any more, so another one is offered.
        if (!approved && performance.now() - shownAt > CODE_MS) setApproval(null);
      } catch (error) {
        if (!signal.aborted) onError(describeRoomError(error));
      }
    }, CHECK_PAUSE_MS);
    return () => task.stop();
  }, [id, isApproved, onError]);

  /** Each code makes the one before worthless. */
  async function request() {
    onError("");
    setBusy(true);
    await roomBridgeRequest("configure").then(setApproval, (error: unknown) => onError(describeRoomError(error)));
    setBusy(false);
  }

  return { approval, isApproved, busy, request };
}
