import { memo, useLayoutEffect, useRef } from "react";
import { classNames } from "../../../look/classNames.ts";
import { PictureInPictureView } from "../pictureInPicture/PictureInPictureView.tsx";
import { CallOnOtherDeviceCard } from "./CallOnOtherDeviceCard.tsx";
import type { CallPanelProps } from "./CallPanelProps.ts";
import { FullCall } from "./FullCall.tsx";
import { MiniCall } from "./MiniCall.tsx";
import { CallPanelContext } from "./model/CallPanelModel.ts";
import { type ModelSources, useCallPanelModel } from "./model/useCallPanelModel.ts";
import { useElementSize } from "../../../frame/layout/useElementSize.ts";
import { RemoteAudioSink } from "./tiles/RemoteAudioSink.tsx";
import { DrawingHolder } from "./DrawingHolder.tsx";
import { RemoteControlHolder } from "./RemoteControlParts.tsx";
import "./CallPanel.css";

type CallPanelViewProps = CallPanelProps & Pick<ModelSources, "room" | "onCameraDemand">;

export const CallPanelView = memo(function CallPanelView({ room, onCameraDemand, ...props }: CallPanelViewProps) {
  const panel = useRef<HTMLElement>(null);
  const [{ width }, measure] = useElementSize();
  const model = useCallPanelModel({ props, room, panel, width, onCameraDemand });
  const { presentation, flags, fullscreen, controls } = model;
  useLayoutEffect(() => (presentation === "full" ? measure(panel.current) : undefined), [presentation, measure]);

  // Played by one device into the microphone of another, the user's own voice would howl.
  const isOwn = (identity: string) => identity.startsWith(`${props.currentUserId}:`);

  // On the whole screen nothing outside of the panel is seen.
  const isBesideHere = presentation === "full" && props.side !== undefined;

  return (
    <CallPanelContext value={model}>
      <section
        ref={panel}
        className={classNames("callPanel", `callPanel-${presentation}`, props.isPhoneLayout && "callPanel-phone")}
        data-fullscreen={fullscreen.target?.kind}
        aria-label={model.title}
        hidden={presentation === "hidden"}
      >
        {presentation === "mini" && <MiniCall />}
        {presentation === "full" &&
          (flags.otherDeviceCard ? <CallOnOtherDeviceCard {...props} onJoin={controls.join} /> : <FullCall />)}
        {/* In the same place in every presentation, so that minimising costs no syllable. */}
        {Object.entries(room.participantMedia).map(([identity, mediaState]) => (
          <RemoteAudioSink key={identity} mediaState={mediaState} muted={model.playbackMuted || isOwn(identity)} />
        ))}
        <DrawingHolder />
        <RemoteControlHolder />
        {isBesideHere && fullscreen.target && props.side}
      </section>
      {isBesideHere && !fullscreen.target && props.side}
      <PictureInPictureView />
    </CallPanelContext>
  );
});
