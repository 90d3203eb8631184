import { CompactShareNotice } from "../../compact/CompactCall.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";

/** Says that the own share is on its way back, or offers to start it again. */
export function ShareNotice({ isSmall = false }: { isSmall?: boolean }) {
  const { room, stoppedNoticeVisible } = useCallPanel();
  return (
    <CompactShareNotice
      isSharing={isSmall && room.isScreenSharing}
      isRecovering={room.screenShareRecovering}
      isStopped={stoppedNoticeVisible}
      resumeText={`Показ экрана остановлен · ${isSmall ? "Возобновить" : "Возобновить показ"}`}
      onResume={() => void room.startScreenShare()}
    />
  );
}
