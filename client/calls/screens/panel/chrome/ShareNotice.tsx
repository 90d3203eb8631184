import { RefreshGlyph, ScreenGlyph } from "../../../../look/icons/glyphs.ts";
import { Banner } from "../../../../look/status/Banner.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";

/** Says that the own share is on its way back, or offers to start it again. */
export function ShareNotice({ resumeLabel }: { resumeLabel: string }) {
  const { room, stoppedNoticeVisible } = useCallPanel();
  if (room.screenShareRecovering) return <Banner icon={RefreshGlyph}>Восстанавливаем показ экрана…</Banner>;
  if (!stoppedNoticeVisible) return null;
  return (
    <button type="button" className="banner banner-warning" onClick={() => void room.startScreenShare()}>
      <ScreenGlyph size="small" />
      <span>Показ экрана остановлен · {resumeLabel}</span>
    </button>
  );
}
