import { useMemo, type CSSProperties } from "react";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { CONTENT_NAMES } from "../../core/messageText/messagePreviewRules.ts";
import { markdownPlainText } from "../../core/messageText/plainTextRules.ts";
import type { PinnedMessagePreview } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";
import "./PinnedBar.css";

/** Shows one pinned message at a time. A press goes to it, and the bar moves on to the next. */
export function PinnedBar() {
  const app = useApp();
  const { activeConversation, assetToken } = useThreadInput(ThreadSubjectContext);
  const pinned = activeConversation?.pinned_messages ?? [];
  const shownId = useSlice(threadModes, (modes) => modes.pinnedBarId);
  const shown = pinned.find(({ message_id: id }) => id === shownId) ?? pinned[0];
  const text = useMemo(() => shown && pinnedPreviewText(shown), [shown]);
  if (!shown) return null;
  const pinnedBarIndex = pinned.indexOf(shown);
  const nextId = pinned[pinnedBarIndex + 1]?.message_id ?? "";
  const place = { "--pinned-count": pinned.length, "--pinned-place": pinnedBarIndex / (pinned.length - 1 || 1) };
  return (
    <button
      type="button"
      className="pinnedBar"
      title="Перейти к закрепленному сообщению"
      onClick={() => app.do.threadModes.openPinnedMessage(shown.message_id, nextId)}
    >
      <span className="pinnedRail" style={place as CSSProperties} />
      {shown.image_thumbnail_url && (
        <img src={mediaUrl(shown.image_thumbnail_url, assetToken)} alt="" decoding="async" />
      )}
      <span className="pinnedText">
        <strong>Закрепленные сообщения</strong>
        <span>{text}</span>
      </span>
      {pinned.length > 1 && <small>{`${pinnedBarIndex + 1} из ${pinned.length}`}</small>}
    </button>
  );
}

function pinnedPreviewText(pinned: PinnedMessagePreview): string {
  if (pinned.content_kind === "sticker") return pinned.sticker_title || CONTENT_NAMES.sticker;
  if (pinned.content_kind === "gif") return pinned.gif_title || CONTENT_NAMES.gif;
  if (pinned.content_kind === "voice") return pinned.voice_label || CONTENT_NAMES.voice;
  return markdownPlainText(pinned.body ?? "") || CONTENT_NAMES.message;
}
