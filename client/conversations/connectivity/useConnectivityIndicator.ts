import { useEffect, useState } from "react";
import type { HistoryLoadStatus } from "../list/conversationList.ts";
import { deriveConnectivityStatus, type ConnectivityIndicator } from "./connectivity.ts";
import type { RealtimeBannerState } from "../../frame/realtime/realtimeLink.ts";

const connectingLabelDelayMs = 3000;

/** Trouble shows only when it has lasted three seconds, so a short reconnect does not flicker. */
export function useConnectivityIndicator(
  link: RealtimeBannerState,
  list: HistoryLoadStatus,
  thread: HistoryLoadStatus,
): ConnectivityIndicator {
  const [beforeFailure, setBeforeFailure] = useState<RealtimeBannerState>("initializing");
  if (link !== "failed" && link !== beforeFailure) setBeforeFailure(link);
  const failedForLong = useDelayedFlag(link === "failed");
  const startingForLong = useDelayedFlag(link === "initializing");

  const shown =
    link === "failed" && !failedForLong
      ? deriveConnectivityStatus(beforeFailure, withoutFailure(list), withoutFailure(thread))
      : deriveConnectivityStatus(link, list, thread);
  return shown.appConnectivityStatus === "updating" && !startingForLong
    ? { ...shown, appConnectivityLabel: "Велмо" }
    : shown;
}

function useDelayedFlag(flag: boolean): boolean {
  const [lasted, setLasted] = useState(false);
  useEffect(() => {
    if (!flag) return;
    const timer = setTimeout(() => setLasted(true), connectingLabelDelayMs);
    return () => {
      clearTimeout(timer);
      setLasted(false);
    };
  }, [flag]);
  return flag && lasted;
}

function withoutFailure(status: HistoryLoadStatus): HistoryLoadStatus {
  return status === "loading" ? "loading" : "idle";
}
