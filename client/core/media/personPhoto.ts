import { mediaUrl, withAvatarVersion } from "./mediaUrl.ts";

interface WithPhoto {
  user_id: string;
  avatar_url?: string;
  avatar_version?: string | number;
}

/** The server keeps everybody's photo at one address. */
export function personPhotoPath(userId: string): string {
  return `/v1/users/${encodeURIComponent(userId)}/photo`;
}

/** In many records the server gives only the version. */
export function personPhotoSrc({ user_id, avatar_url, avatar_version }: WithPhoto, token?: string): string | undefined {
  const address = avatar_url || (avatar_version ? personPhotoPath(user_id) : undefined);
  return mediaUrl(withAvatarVersion(address, avatar_version), token);
}
