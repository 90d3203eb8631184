import { isLowerCaseUuid, isRecord } from "../../shared/untrusted.ts";
import type { CallRingtone, WorkspaceBackground } from "./session.ts";

export const RINGTONE_TYPES: readonly string[] = ["audio/wav"];
export const WORKSPACE_BACKGROUND_TYPES: readonly string[] = ["image/jpeg", "image/png", "image/webp"];
export const MAX_WORKSPACE_BACKGROUND_BYTES = 5 * 1024 * 1024;

export function isRingtoneSetting(value: unknown): value is CallRingtone {
  return isRecord(value) && isAssetSetting(value.revision, value.audio, RINGTONE_TYPES, "ringtone");
}

export function isWorkspaceBackgroundSetting(value: unknown): value is WorkspaceBackground {
  return (
    isRecord(value) && isAssetSetting(value.revision, value.image, WORKSPACE_BACKGROUND_TYPES, "workspace-background")
  );
}

/** The asset is fetched with the user's token, so its address has to be exactly the expected one. */
function isAssetSetting(revision: unknown, asset: unknown, types: readonly string[], resource: string): boolean {
  if (typeof revision !== "number" || !Number.isSafeInteger(revision) || revision < 0) return false;
  if (asset === null) return true;
  if (revision === 0 || !isRecord(asset)) return false;
  return (
    isLowerCaseUuid(asset.id) &&
    types.some((type) => type === asset.content_type) &&
    asset.asset_url === `/v1/profile/me/${resource}/assets/${asset.id}`
  );
}
