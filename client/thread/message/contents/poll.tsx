import { lineFailure } from "../../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../../frame/layout/lazyView.tsx";
import { isUnsentMessage } from "../../../records/message.ts";
import type { ContentProps, MessageContent } from "../messageContent.ts";

const FRAME_PX = 72;
const OPTION_PX = 44;

/** Until the server has it, a poll is shown as its text. */
export const poll: MessageContent = {
  place: "body",
  shows: (message) => message.content_kind === "poll" && !isUnsentMessage(message),
  View: lazyView<ContentProps>(
    async () => (await import("../../../content/polls/PollCard.tsx")).PollCard,
    ({ message }) => (
      <div className="contentRoom" style={{ height: FRAME_PX + OPTION_PX * (message.poll?.options.length ?? 0) }} />
    ),
    lineFailure,
  ),
  takesFoot: true,
};
