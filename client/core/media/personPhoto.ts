import { mediaUrl, withAvatarVersion } from "./mediaUrl.ts";

interface WithPhoto {
  user_id: string;
  avatar_url?: string;
  avatar_version?: string | number;
}

/** The server keeps everybody's photo at one address, and in many records it gives only the version. */
export function personPhotoSrc({ user_id, avatar_url, avatar_version }: WithPhoto, token?: string): string | undefined {
  const address = avatar_url || (avatar_version ? `/v1/users/${encodeURIComponent(user_id)}/photo` : undefined);
  return mediaUrl(withAvatarVersion(address, avatar_version), token);
}
