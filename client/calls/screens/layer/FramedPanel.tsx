import { type ReactNode, useMemo } from "react";
import { desktopSetWindowFullscreen } from "../../../core/desktop/windows.ts";
import { layout } from "../../../frame/layout/layoutState.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { currentUserId } from "../../../session/login.ts";
import { getDeviceId } from "../../../session/record/deviceId.ts";
import { useVideoEffectInputs } from "../../engine/effects/useVideoEffectInputs.ts";
import { callConfiguration, refreshCallConfig } from "../../state/callConfiguration.ts";
import { calls } from "../../state/callState.ts";
import { callView, hideMiniFrame, notePictureInPicture, updateCallUiState } from "../../state/callView.ts";
import type { CallUiState, PictureInPictureState } from "../../state/callView.ts";
import {
  callSessionViewMode,
  hideDesktopMiniCallWindow,
  minimizeActiveSession,
  returnToCall,
  showDesktopMiniCallWindow,
} from "../../state/minimizing.ts";
import { CallPanel } from "../panel/CallPanel.tsx";
import type { CallPanelProps } from "../panel/CallPanelProps.ts";
import { WebCallMiniFrame } from "./WebCallMiniFrame.tsx";

/** What a call and a conference bring; the rest is the same for both. */
interface FramedPanelProps extends Pick<
  CallPanelProps,
  | "call"
  | "conference"
  | "whiteboardSessionId"
  | "whiteboardSupported"
  | "resumeMedia"
  | "onResumeMediaApplied"
  | "inviteCandidates"
  | "side"
  | "onAnswer"
  | "onDecline"
  | "onLeave"
  | "onClose"
  | "onAddParticipants"
  | "onUpdateParticipant"
> {
  title: string;
  subtitle: ReactNode;
}

export function FramedPanel({ title, subtitle, ...session }: FramedPanelProps) {
  const app = useApp();
  const { id } = session.call;
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const minimized = useSlice(calls, (state) => state.callMinimized);
  const presentation = useSlice(callView, (view) => callSessionViewMode(minimized, view));
  const { config, error } = useSlice(callConfiguration, (state) => state);
  const actions = useMemo(() => panelActions(app, id), [app, id]);
  const videoEffect = useVideoEffectInputs();

  return (
    <WebCallMiniFrame
      presentation={presentation}
      title={title}
      subtitle={subtitle}
      onReturn={actions.onRestore}
      onHide={() => hideMiniFrame(app)}
    >
      <div className="callWorkspace">
        <CallPanel
          {...session}
          {...actions}
          {...videoEffect}
          onMinimize={isPhone ? undefined : actions.onMinimize}
          currentUserId={currentUserId(app)}
          currentDeviceId={getDeviceId()}
          isPhoneLayout={isPhone}
          presentation={presentation}
          compactTitle={title}
          compactSubtitle={subtitle}
          liveKitUrl={config?.livekit_url ?? ""}
          configurationPending={!config && !error}
          configurationError={error}
        />
      </div>
    </WebCallMiniFrame>
  );
}

function panelActions(app: AppRuntime, sessionId: string) {
  return {
    onMinimize: () => void minimizeActiveSession(app),
    onRestore: () => returnToCall(app),
    onConfigurationRetry: () => void refreshCallConfig(app),
    onDesktopMediaStateChange: (report: CallUiState) => updateCallUiState(app, sessionId, report),
    onPictureInPictureStateChange: (state: PictureInPictureState) => notePictureInPicture(app, state),
    onOpenMiniWindow: showDesktopMiniCallWindow,
    onCloseMiniWindow: hideDesktopMiniCallWindow,
    onDesktopFullscreenChange: desktopSetWindowFullscreen,
  };
}
