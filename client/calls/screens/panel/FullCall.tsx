import { useState } from "react";
import { classNames } from "../../../look/classNames.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { describeMediaError } from "../../engine/room/mediaErrorTexts.ts";
import { compactFailureText } from "../compact/compactFailureText.ts";
import { CallFooter } from "./chrome/CallFooter.tsx";
import { CallHeader } from "./chrome/CallHeader.tsx";
import { SheetNotice } from "./chrome/SheetNotice.tsx";
import { WaitingNotice } from "./chrome/MeetingStatus.tsx";
import { ShareNotice } from "./chrome/ShareNotice.tsx";
import { useCallChromeAutoHide } from "./chrome/useCallChromeAutoHide.ts";
import { useCallPanel } from "./model/CallPanelModel.ts";
import { RemoteControlNotice } from "./RemoteControlParts.tsx";
import { CallStage } from "./stage/CallStage.tsx";
import { StageNavigation } from "./stage/StageNavigation.tsx";

export function FullCall() {
  const { props, room, flags, fullscreen, stage, drawing, remoteControl, pictureInPicture } = useCallPanel();
  const [menuOpen, setMenuOpen] = useState(false);
  // While it rings, the header does not tell of a lost connection either.
  const isRinging = props.call.status === "ringing";
  const failure = isRinging ? compactFailureText(room) : describeMediaError(room.mediaError, room.roomState);
  // The header is what says that the call rings or reconnects, and the bar holds the way out of a failure.
  const isUnsettled = props.call.status !== "active" || room.roomState !== "connected" || failure !== "";
  const pinned = menuOpen || isUnsettled || remoteControl.isBusy || pictureInPicture.isPromptOpen;
  // Both float above a shared screen that fills ours, on a phone as well.
  const floats = fullscreen.target?.kind === "screen-share";
  const chrome = useCallChromeAutoHide({ enabled: flags.autoHideChrome || floats, pinned });

  // In a call of voices alone, a notice about the quality of video would only alarm.
  const hasPictures =
    stage.tiles.some(({ cameraOn, sharing }) => cameraOn || sharing) ||
    // The weak network itself may have taken the only one away.
    Object.values(room.participantMedia).some(({ screenPublished }) => screenPublished);

  return (
    <div className={classNames("fullCall canvas", !chrome.visible && "fullCall-bare")} {...chrome.stageProps}>
      <CallHeader chromeProps={chrome.chromeProps} />
      <div className="callNotices">
        {props.conference && !flags.ended && <WaitingNotice conference={props.conference} />}
        <ShareNotice />
        <SheetNotice />
        <RemoteControlNotice />
        {room.qualityNotice && hasPictures && <Banner>{room.qualityNotice}</Banner>}
        {failure && <Banner variant="danger">{failure}</Banner>}
      </div>
      <div className="callStage">
        <CallStage />
        <StageNavigation />
      </div>
      <div ref={drawing.paletteHostRef} className="callPaletteHost" />
      <CallFooter chromeProps={chrome.chromeProps} onMenuOpenChange={setMenuOpen} />
    </div>
  );
}
