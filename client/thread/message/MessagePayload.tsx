import type { Glyph } from "../../look/icons/glyph.tsx";
import {
  DocumentGlyph,
  ImageGlyph,
  InfoCircleGlyph,
  MicrophoneGlyph,
  PollGlyph,
  SmileGlyph,
  VideoCameraGlyph,
} from "../../look/icons/glyphs.ts";
import { TypingDots } from "../../look/status/TypingDots.tsx";
import type { Message } from "../../records/message.ts";
import { decodeFileName, formatElapsed, formatFileSize } from "../../content/contentTexts.ts";

interface PayloadLine {
  readonly icon: Glyph;
  readonly title: string;
  readonly detail?: string;
}

const ATTACHMENT_GLYPHS = { image: ImageGlyph, video: VideoCameraGlyph, file: DocumentGlyph };

export function hasPayload(message: Message, hasText: boolean): boolean {
  return !hasText || message.content_kind !== "message" || Boolean(message.attachments?.length);
}

/** Names what a message holds besides its text, so that no bubble is ever empty. */
export function MessagePayload({ message, hasText }: { message: Message; hasText: boolean }) {
  const lines = payloadLines(message);
  if (lines.length === 0 && hasText) return null;
  if (lines.length === 0 && message.delivery_status === "pending") return <TypingDots />;
  if (lines.length === 0) lines.push({ icon: InfoCircleGlyph, title: "Это сообщение нельзя показать в этой версии" });
  return (
    <div className="payloadList">
      {lines.map(({ icon: Icon, title, detail }, index) => (
        <div key={index} className="payloadLine">
          <Icon />
          <span>
            <strong>{title}</strong>
            {detail && <small>{detail}</small>}
          </span>
        </div>
      ))}
      {message.voice && message.transcript_text && <p data-selection-text>{message.transcript_text}</p>}
    </div>
  );
}

function payloadLines({ content_kind, voice, sticker, gif, attachments }: Message): PayloadLine[] {
  switch (content_kind) {
    case "voice":
      return [
        { icon: MicrophoneGlyph, title: "Голосовое сообщение", detail: voice && formatElapsed(voice.duration_ms) },
      ];
    case "sticker":
      return [{ icon: SmileGlyph, title: "Стикер", detail: [sticker?.emoji, sticker?.title].join(" ").trim() }];
    case "gif":
      return [{ icon: ImageGlyph, title: "GIF", detail: gif?.title }];
    case "poll":
      return [{ icon: PollGlyph, title: "Опрос" }];
    default:
      return (attachments ?? []).map(({ kind, filename, size_bytes }) => ({
        icon: ATTACHMENT_GLYPHS[kind] ?? DocumentGlyph,
        title: decodeFileName(filename),
        detail: formatFileSize(size_bytes),
      }));
  }
}
