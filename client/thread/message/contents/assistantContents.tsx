import { lineFailure } from "../../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../../frame/layout/lazyView.tsx";
import type { MessagePart } from "../../../records/message.ts";
import { asList, asRecord } from "../../../../shared/untrusted.ts";
import { botDataOf } from "../../bots/botMessages.ts";
import type { ContentProps, MessageContent } from "../messageContent.ts";

const STEPS_PX = 32;
const KEY_ROW_PX = 40;

const loadBotViews = () => import("../../bots/botViews.ts");

export const assistantWork: MessageContent = {
  place: "aboveText",
  shows: (message) => Boolean(message.parts?.some(isWork)) && !botDataOf(message),
  View: lazyView<ContentProps>(
    async () => (await import("../../assistant/AssistantWork.tsx")).AssistantWork,
    <div className="contentRoom" style={{ height: STEPS_PX }} />,
    lineFailure,
  ),
};

export const botText: MessageContent = {
  place: "body",
  shows: (message) => Boolean(botDataOf(message) && message.body),
  View: lazyView<ContentProps>(
    async () => (await loadBotViews()).BotFormattedText,
    // It may hold spoilers, so it only takes its room.
    ({ message }) => <div style={{ visibility: "hidden", whiteSpace: "pre-wrap" }}>{message.body}</div>,
    lineFailure,
  ),
  takesFoot: true,
};

/** Also without buttons: the answer to a press outlives the keyboard that the press took away. */
export const botButtons: MessageContent = {
  place: "underBubble",
  shows: (message) => Boolean(botDataOf(message)),
  View: lazyView<ContentProps>(
    async () => (await loadBotViews()).BotInlineKeyboard,
    ({ message }) => (
      <div style={{ height: KEY_ROW_PX * asList(asRecord(botDataOf(message)?.reply_markup).inline_keyboard).length }} />
    ),
    lineFailure,
  ),
};

function isWork({ type, text, data }: MessagePart): boolean {
  if (data?.visible === false) return false;
  if (type === "tool_card") return data?.kind === "auth_required" || data?.kind === "selection_required";
  const hasFound = type === "research_progress" && Boolean(data?.source_count || data?.evidence_count);
  return hasFound || (["research_progress", "status", "thinking"].includes(type) && Boolean(text?.trim()));
}
