import type { HistoryLoadStatus } from "../list/conversationList.ts";
import type { RealtimeBannerState } from "../../frame/realtime/realtimeLink.ts";

export interface ConnectivityIndicator {
  appConnectivityStatus: "connecting" | "connected" | "updating";
  appConnectivityLabel: string;
  conversationListStatusLabel: string;
  threadStatusLabel: string;
}

export const connectivityConnectingLabel = "Подключение...";
export const connectivityUpdatingLabel = "Обновление...";

const LOAD_LABELS: Record<HistoryLoadStatus, string> = {
  idle: "",
  loading: connectivityUpdatingLabel,
  retrying: connectivityUpdatingLabel,
  stale: "Не удалось обновить",
};

const LINK_LOOKS = {
  connected: { appConnectivityStatus: "connected", appConnectivityLabel: "онлайн" },
  failed: { appConnectivityStatus: "connecting", appConnectivityLabel: connectivityConnectingLabel },
  initializing: { appConnectivityStatus: "updating", appConnectivityLabel: connectivityUpdatingLabel },
} as const;

export function deriveConnectivityStatus(
  link: RealtimeBannerState,
  list: HistoryLoadStatus,
  thread: HistoryLoadStatus,
): ConnectivityIndicator {
  return {
    ...LINK_LOOKS[link],
    conversationListStatusLabel: LOAD_LABELS[list],
    threadStatusLabel: LOAD_LABELS[thread],
  };
}
