import { useEffect, useMemo } from "react";
import { useViewer } from "../../../conversations/display/viewer.ts";
import { conversationList } from "../../../conversations/list/conversationList.ts";
import { desktopSetWindowFullscreen } from "../../../core/desktop/windows.ts";
import { layout } from "../../../frame/layout/layoutState.ts";
import type { Call } from "../../../records/call.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { getDeviceId } from "../../../session/record/deviceId.ts";
import { useVideoEffectInputs } from "../../engine/effects/useVideoEffectInputs.ts";
import type { ParticipantUpdate } from "../../engine/room/CallRoomHandle.ts";
import { callConfiguration, refreshCallConfig } from "../../state/callConfiguration.ts";
import { calls } from "../../state/callState.ts";
import { callTitle } from "../../state/callTexts.ts";
import { callView, closeCallPanel, updateCallUiState } from "../../state/callView.ts";
import type { CallUiState, PictureInPictureState } from "../../state/callView.ts";
import {
  callPresentation,
  hideDesktopMiniCallWindow,
  minimizeCall,
  returnToCall,
  showDesktopMiniCallWindow,
} from "../../state/minimizing.ts";
import { CallPanel } from "../panel/CallPanel.tsx";
import { callInviteCandidates } from "./callInviteCandidates.ts";
import { CallSubtitle } from "./CallSubtitle.tsx";
import { WebCallMiniFrame } from "./WebCallMiniFrame.tsx";

export function CallPanelHost({ callId }: { callId: string }) {
  const call = useSlice(calls, (state) => state.callsById[callId]);
  return call && <FramedPanel call={call} />;
}

function FramedPanel({ call }: { call: Call }) {
  const app = useApp();
  const viewer = useViewer();
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const minimized = useSlice(calls, (state) => state.callMinimized);
  const presentation = useSlice(callView, (view) => callPresentation(minimized, view));
  const { config, error } = useSlice(callConfiguration, (state) => state);
  const title = callTitle(call, viewer.userId);
  const actions = useMemo(() => panelActions(app, call.id), [app, call.id]);
  const videoEffect = useVideoEffectInputs();

  // A call may have come in the middle of a sentence. On a phone the focus would raise the keyboard.
  useEffect(() => {
    if (minimized || isPhone) return;
    return () => {
      if (document.activeElement?.matches("body, .activeRoomSurface")) app.do.drafts.focusComposer();
    };
  }, [app, minimized, isPhone]);

  // Made anew when a chat comes or goes, not with every message that arrives during the call.
  const chatCount = useSlice(conversationList, (list) => list.conversations.length);
  const inviteCandidates = useMemo(
    () => callInviteCandidates(chatCount > 0 ? app.slice(conversationList).get().conversations : [], viewer),
    [app, chatCount, viewer],
  );

  return (
    <WebCallMiniFrame
      presentation={presentation}
      title={title}
      subtitle={<CallSubtitle call={call} />}
      onReturn={actions.onRestore}
      onHide={() => app.slice(callView).set({ miniFrameHidden: true })}
    >
      <CallPanel
        {...actions}
        {...videoEffect}
        onMinimize={isPhone ? undefined : actions.onMinimize}
        call={call}
        currentUserId={viewer.userId}
        currentDeviceId={getDeviceId()}
        isPhoneLayout={isPhone}
        presentation={presentation}
        compactTitle={title}
        compactSubtitle={<CallSubtitle call={call} />}
        liveKitUrl={config?.livekit_url ?? ""}
        configurationPending={!config && !error}
        configurationError={error}
        inviteCandidates={inviteCandidates}
      />
    </WebCallMiniFrame>
  );
}

function panelActions(app: AppRuntime, callId: string) {
  const handlers = app.do.calls;
  return {
    onAnswer: (withVideo: boolean) => void handlers.answerCall(callId, withVideo),
    onDecline: () => void handlers.declineCall(callId),
    onLeave: () => void handlers.leaveCall(callId),
    onClose: () => closeCallPanel(app, callId),
    onMinimize: () => void minimizeCall(app),
    onRestore: () => returnToCall(app),
    onAddParticipants: (userIds: readonly string[]) => void handlers.inviteCallParticipants(callId, userIds),
    onUpdateParticipant: (change: ParticipantUpdate) => void handlers.updateCallParticipantMedia(callId, change),
    onConfigurationRetry: () => void refreshCallConfig(app),
    onDesktopMediaStateChange: (report: CallUiState) => updateCallUiState(app, callId, report),
    onPictureInPictureStateChange: (pictureInPictureState: PictureInPictureState) =>
      app.slice(callView).set({ pictureInPictureState }),
    onOpenMiniWindow: showDesktopMiniCallWindow,
    onCloseMiniWindow: hideDesktopMiniCallWindow,
    onDesktopFullscreenChange: desktopSetWindowFullscreen,
  };
}
