import type { CallRingtone, WorkspaceBackground } from "../../../records/session.ts";

export interface AssetState {
  /** The object address of the loaded file. Empty while the built-in one is in use. */
  url: string;
  busy: boolean;
  error: string;
  /** The file could not be kept on this device. */
  cacheFailed: boolean;
}

export interface RingtoneState extends AssetState {
  ringtone: CallRingtone;
}

export interface BackgroundState extends AssetState {
  background: WorkspaceBackground;
}

const NO_ASSET: AssetState = { url: "", busy: false, error: "", cacheFailed: false };

export const INITIAL_RINGTONE_STATE: RingtoneState = { ...NO_ASSET, ringtone: { revision: 0, audio: null } };
export const INITIAL_BACKGROUND_STATE: BackgroundState = { ...NO_ASSET, background: { revision: 0, image: null } };
