import { type ReactNode } from "react";
import { lazyView } from "../../../frame/layout/lazyView.tsx";

const QUEUE_PATH = "/moderation/reports";

const ModerationQueuePage = lazyView(async () => (await import("./ModerationQueuePage.tsx")).ModerationQueuePage);

/** At its own address, the moderators' page takes the place of the messenger. */
export function ModerationGate({ children }: { children: ReactNode }) {
  if (location.pathname !== QUEUE_PATH) return children;
  return <ModerationQueuePage onExit={() => location.assign("/")} />;
}
