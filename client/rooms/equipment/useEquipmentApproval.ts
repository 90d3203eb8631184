import { useEffect, useState } from "react";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { describeRoomError } from "../app/roomErrorTexts.ts";
import { roomBridgeRequest } from "../app/roomHost.ts";

const CHECK_PAUSE_MS = 2000;

/** An administrator of the space lets this change happen, by the code that stands here. */
export function useEquipmentApproval(onError: (text: string) => void) {
  const [approval, setApproval] = useState<{ id: string; code: string } | null>(null);
  const [isApproved, setApproved] = useState(false);
  const id = approval?.id;

  useEffect(() => {
    if (id === undefined || isApproved) return;
    const task = startPeriodicTask(async (signal) => {
      try {
        const { approved } = await roomBridgeRequest("configuration-status", { id });
        if (!signal.aborted) setApproved(approved);
      } catch (error) {
        if (!signal.aborted) onError(describeRoomError(error));
      }
    }, CHECK_PAUSE_MS);
    return () => task.stop();
  }, [id, isApproved, onError]);

  async function request() {
    onError("");
    await roomBridgeRequest("configure").then(setApproval, (error: unknown) => onError(describeRoomError(error)));
  }

  return { approval, isApproved, request };
}
