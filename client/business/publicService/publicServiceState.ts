import { apiGetPublicServiceProfile, apiGetPublicServiceProfilePreview } from "../../core/endpoints/serviceQueues.ts";
import type { PublicServiceProfile } from "../../records/clientService.ts";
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
