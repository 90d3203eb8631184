import { useEffect, useEffectEvent } from "react";
import { attachmentViewer } from "../../content/viewer/viewerState.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { apiRecordPostViews } from "../../core/endpoints/discussions.ts";
import { isRetryableError } from "../../core/requests/ApiRequestError.ts";
import { isConfirmedMessageId } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import type { ThreadView } from "../body/ThreadView.ts";
import { PostViewSampler, type RowSample } from "./PostViewSampler.ts";

interface PostViewTrackerProps {
  conversationId: string;
  view: ThreadView;
  /** The rows are on screen, in a window that is in front. */
  enabled: boolean;
}

const SAMPLE_MS = 100;
const MOST_IDS = 100;
/** Without it, a cut network would be asked ten times a second. */
const RETRY_PAUSE_MS = 3000;

/** Tells the server which posts of the open channel the user has seen. It draws nothing. */
export function PostViewTracker({ conversationId, view, enabled }: PostViewTrackerProps): null {
  const app = useApp();
  const isWatched = useEffectEvent(
    () => !app.slice(attachmentViewer).get().viewer && !app.slice(threadModes).get().threadSearchOpen,
  );

  useEffect(() => {
    if (!enabled) return;
    const sampler = new PostViewSampler();
    function tick() {
      const active = isWatched();
      const height = (active && view.body.current?.clientHeight) || 0;
      const ids = sampler.sample(performance.now(), active, height, active ? samplesOf(view, height) : []);
      sampler.retry(ids.splice(MOST_IDS));
      if (ids.length === 0) return;
      reportViews(app, conversationId, ids).catch((error: unknown) => {
        console.warn("[thread] views of posts were not reported", String(error));
        if (isRetryableError(error)) setTimeout(() => sampler.retry(ids), RETRY_PAUSE_MS);
      });
    }
    const timer = setInterval(tick, SAMPLE_MS);
    return () => clearInterval(timer);
  }, [app, conversationId, view, enabled]);
  return null;
}

function samplesOf(view: ThreadView, viewportHeight: number): RowSample[] {
  return view.scroll
    .visibleRows()
    .filter(({ messageId }) => isConfirmedMessageId(messageId))
    .map(({ messageId: id, top, bottom }) => ({
      id,
      height: bottom - top,
      visibleHeight: Math.min(bottom, viewportHeight) - Math.max(top, 0),
    }));
}

async function reportViews(app: AppRuntime, conversationId: string, ids: readonly string[]): Promise<void> {
  const login = currentLogin(app);
  const reply = login && (await apiRecordPostViews(login.accessToken, conversationId, ids));
  if (login?.isCurrent()) app.do.messages.raiseViewCounts(conversationId, reply?.view_counts);
}
