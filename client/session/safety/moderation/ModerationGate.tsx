import { lazy, Suspense, type ReactNode } from "react";

const QUEUE_PATH = "/moderation/reports";

const ModerationQueuePage = lazy(async () => ({
  default: (await import("./ModerationQueuePage.tsx")).ModerationQueuePage,
}));

/** At its own address, the moderators' page takes the place of the messenger. */
export function ModerationGate({ children }: { children: ReactNode }) {
  if (location.pathname !== QUEUE_PATH) return children;
  return (
    <Suspense>
      <ModerationQueuePage onExit={() => location.assign("/")} />
    </Suspense>
  );
}
