import type { CallRingtone, WorkspaceBackground } from "../../records/session.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { AssetState, MediaStore } from "./MediaStore.ts";

export interface RingtoneState extends AssetState {
  ringtone: CallRingtone;
}

export interface BackgroundState extends AssetState {
  background: WorkspaceBackground;
}

export interface MediaStores {
  ringtone?: MediaStore<CallRingtone>;
  background?: MediaStore<WorkspaceBackground>;
}

/** Stored once anybody has a file of their own on this device: a start without a network has to find it. */
export const HAS_FILES_KEY = "velmo.personal-media.v1";

const NO_ASSET: AssetState = { url: "", busy: false, error: "", cacheFailed: false };

export const INITIAL_RINGTONE_STATE: RingtoneState = { ...NO_ASSET, ringtone: { revision: 0, audio: null } };
export const INITIAL_BACKGROUND_STATE: BackgroundState = { ...NO_ASSET, background: { revision: 0, image: null } };

export const ringtoneState = defineSlice("ringtone", "account", () => INITIAL_RINGTONE_STATE);
export const workspaceBackgroundState = defineSlice("workspaceBackground", "account", () => INITIAL_BACKGROUND_STATE);

/** Those of the current login; none while nobody is signed in, and before their code has come. */
export const boundStores = defineResource<MediaStores>("personalMediaStores", "device", () => ({}));
