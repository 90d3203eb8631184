import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useStore } from "zustand";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import type { CallRoomHandle } from "../../engine/room/CallRoomHandle.ts";
import {
  readSeparateWindowDismissals,
  rememberSeparateWindowDismissal,
  separateWindowPromptKey,
  wasSeparateWindowPromptDismissed,
} from "../../engine/room/separateWindowPrompt.ts";
import type { CallPanelProps } from "../panel/CallPanelProps.ts";
import type { CallFlags } from "../panel/model/flagRules.ts";
import type { TileFacts } from "../panel/tiles/tileRules.ts";
import { isPictureInPictureSupported, SeparateSurface } from "./SeparateSurface.ts";

export type PictureInPicture = ReturnType<typeof usePictureInPicture>;

const PROMPT_DELAY_MS = 600;
const ENTER_ACTION = "enterpictureinpicture" as MediaSessionAction;

/** Keeps a call in view while the user is in another tab. The desktop app has its compact window for that. */
export function usePictureInPicture(
  props: CallPanelProps,
  room: CallRoomHandle,
  flags: CallFlags,
  featured: TileFacts | undefined,
) {
  const [surface] = useState(() => new SeparateSurface());
  const { state, ownWindow } = useStore(surface.shown);
  const isOffered =
    flags.live && flags.roomChrome && !props.isPhoneLayout && !isDesktop() && isPictureInPictureSupported();

  useEffect(() => {
    if (!isOffered) return;
    const unbind = bindEnterPictureInPictureAction(surface.openPictureInPicture);
    addEventListener("pagehide", surface.closePictureInPicture);
    return () => {
      unbind();
      removeEventListener("pagehide", surface.closePictureInPicture);
      surface.closePictureInPicture();
    };
  }, [isOffered, surface]);

  // One's own screen would show this very picture.
  const screen = flags.remoteShare ? room.screenShareTrack : null;
  const source = isOffered ? (screen ?? featured?.videoTrack ?? room.localVideoTrack) : null;
  const media = source?.mediaStreamTrack;
  // A reconnection takes the picture away for a while, and the browser floats another only when the user asks for it.
  const isAwaited = isOffered && !media && (room.roomState !== "connected" || featured?.cameraOn === true);
  useEffect(() => {
    if (!isAwaited) surface.setSource(media ? source : null);
  }, [surface, source, media, isAwaited]);

  const report = useEffectEvent((shown: typeof state) => props.onPictureInPictureStateChange?.(shown));
  useEffect(() => report(state), [state]);

  const [isPromptOpen, setPromptOpen] = useState(false);
  if (isPromptOpen && (state !== "closed" || !isOffered)) setPromptOpen(false);

  // Asked once a call, at its start: when the user has gone to another tab, the browser grants no window any more.
  const promptKey = separateWindowPromptKey(props.call);
  const mayAsk = isOffered && props.presentation === "full";
  const scheduledKey = useRef("");
  useEffect(() => {
    if (!mayAsk || scheduledKey.current === promptKey) return;
    if (wasSeparateWindowPromptDismissed(readSeparateWindowDismissals(), promptKey)) return;
    scheduledKey.current = promptKey;
    const timer = setTimeout(() => setPromptOpen(surface.isPictureInPictureIdle()), PROMPT_DELAY_MS);
    return () => clearTimeout(timer);
  }, [mayAsk, promptKey, surface]);

  return {
    isOffered,
    isOpen: state !== "closed",
    ownWindow,
    open: surface.openPictureInPicture,
    close: surface.closePictureInPicture,
    isPromptOpen,
    dismissPrompt() {
      rememberSeparateWindowDismissal(promptKey);
      setPromptOpen(false);
    },
  };
}

/** Lets the browser raise the window by itself when the user leaves the tab. */
function bindEnterPictureInPictureAction(open: () => unknown): () => void {
  try {
    const session = navigator.mediaSession;
    const { playbackState } = session;
    session.setActionHandler(ENTER_ACTION, open);
    session.playbackState = "playing";
    return () => {
      session.setActionHandler(ENTER_ACTION, null);
      session.playbackState = playbackState;
    };
  } catch {
    // This browser does not know the action.
    return () => {};
  }
}
