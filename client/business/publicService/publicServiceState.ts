import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { apiGetPublicServiceProfile, apiGetPublicServiceProfilePreview } from "../../core/endpoints/serviceQueues.ts";
import type { PublicServiceProfile } from "../../records/clientService.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const publicService = defineSlice("publicService", "account", () => ({
  profile: null as PublicServiceProfile | null,
  /** Why there is none; empty while it is loading. */
  profileError: "",
  /** The lines whose message or call is on its way. */
  busyLineIds: [] as readonly string[],
}));

/** Members of a space see its profile before it is open to visitors. */
export async function readServiceProfile(accessToken: string, spaceId: string): Promise<PublicServiceProfile> {
  return apiGetPublicServiceProfilePreview(accessToken, spaceId).catch(() => apiGetPublicServiceProfile(spaceId));
}

export function applyQueueCallSettings(app: AppRuntime, { entries = [] }: PublicServiceProfile): void {
  const flags = entries.map((line) => [line.space_folder_id, line.call_enabled === true]);
  app.slice(serviceQueues).set(({ callEnabledByQueue: held }) => ({
    callEnabledByQueue: { ...held, ...Object.fromEntries(flags) },
  }));
}
