import { subscribePollsChanged } from "../../content/polls/pollNotices.ts";
import { KeyedDebounce } from "../../core/scheduling/KeyedDebounce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";

const BURST_MS = 150;

/** Reloads at once, and then once for every burst of notices about the chat's polls. */
export function followPolls(app: AppRuntime, conversationId: string, reload: () => unknown, signal: AbortSignal) {
  const bursts = new KeyedDebounce(BURST_MS);
  const first = Promise.resolve(reload());
  signal.addEventListener("abort", () => bursts.clear());
  subscribePollsChanged(
    app,
    ({ conversation_id }) => {
      if (conversation_id && conversation_id !== conversationId) return;
      bursts.request(conversationId, () => first.then(() => signal.aborted || reload()));
    },
    signal,
  );
}
