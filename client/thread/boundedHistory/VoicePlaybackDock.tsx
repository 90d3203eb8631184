import { useEffect } from "react";
import { VoicePlayer } from "../../content/voice/VoicePlayer.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";
import { voiceDock } from "./voiceDock.ts";
import "./voice.css";

export function VoicePlaybackDock() {
  const app = useApp();
  const { assetToken } = useThreadInput(ThreadSubjectContext);
  const message = useSlice(voiceDock, (dock) => dock.message);
  const presses = useSlice(voiceDock, (dock) => dock.presses);
  // The sound ends with the thread, and must not begin again when the thread comes back.
  useEffect(() => () => app.slice(voiceDock).set({ message: null }), [app]);
  if (!message) return null;
  return (
    <div className="voiceDock" role="group" aria-label="Воспроизведение голосового сообщения">
      <VoicePlayer
        key={message.id}
        url={message.voice.url}
        token={assetToken}
        durationMs={message.voice.duration_ms}
        plays={presses}
      />
      <IconButton
        icon={CloseGlyph}
        label="Остановить воспроизведение"
        onClick={() => app.slice(voiceDock).set({ message: null })}
      />
    </div>
  );
}
