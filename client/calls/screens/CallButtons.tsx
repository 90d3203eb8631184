import { IconButton } from "../../look/controls/IconButton.tsx";
import { PhoneGlyph, VideoCameraGlyph } from "../../look/icons/firstGlyphs.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp } from "../../runtime/context.ts";

/** In a direct chat's call the camera is turned on from within. */
export function CallButtons({ chat: { type, calls_enabled } }: { chat: ConversationSummary }) {
  const app = useApp();
  if (calls_enabled === false || (type !== "dm" && type !== "telephony_dm")) return null;
  return (
    <>
      <IconButton icon={PhoneGlyph} label="Начать аудиозвонок" onClick={() => void app.do.calls.startCall("audio")} />
      {type !== "dm" && (
        <IconButton
          icon={VideoCameraGlyph}
          label="Начать видеозвонок"
          onClick={() => void app.do.calls.startCall("video")}
        />
      )}
    </>
  );
}
