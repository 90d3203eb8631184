/*
 * Reads and changes the user's own profile: names and settings, photo, video backgrounds and OAuth
 * connections. Pictures are converted before they are sent, the photo inside putPhoto and a video
 * background right here. Calls that change names, settings or pictures answer with an OwnProfile,
 * which gives the caller the new state without another read.
 */
import type { OAuthConnection, OAuthConnectionDetails } from "../../records/account.ts";
import type { OwnProfile, VideoEffect } from "../../records/session.ts";
import { apiRequest } from "../requests/apiRequest.ts";
import { putPhoto } from "./putPhoto.ts";
import { FILE_UPLOAD_TIMEOUT_MS, formOf, postForm, route } from "./wire.ts";

/** Only the fields that are given change. */
export interface OwnProfileChange {
  muteNewPublicSpaceGroups?: boolean;
  hideThreadsFromChatLists?: boolean;
  firstName?: string;
  lastName?: string;
  videoEffect?: VideoEffect;
}

export function apiUpdateOwnProfile(token: string, change: OwnProfileChange) {
  // A field that the change leaves out is undefined here, not false or empty, which keeps an
  // untouched setting apart from one that is switched off.
  return apiRequest<OwnProfile>("/v1/profile/me", {
    method: "PUT",
    token,
    body: {
      mute_new_public_space_groups: change.muteNewPublicSpaceGroups,
      hide_threads_from_chat_lists: change.hideThreadsFromChatLists,
      first_name: change.firstName,
      last_name: change.lastName,
      video_effect: change.videoEffect,
    },
  });
}

export function apiUploadProfilePhoto(token: string, file: File) {
  return putPhoto<OwnProfile>("/v1/profile/me/photo", token, file);
}

export function apiDeleteProfilePhoto(token: string) {
  return apiRequest<OwnProfile>("/v1/profile/me/photo", { method: "DELETE", token });
}

export async function apiUploadVideoBackground(token: string, file: File) {
  // The HEIC converter is loaded only when a background is uploaded, and the conversion has to
  // finish before the form can be built.
  const { convertHeicToJpeg } = await import("../media/heic.ts");
  const form = formOf({ background: await convertHeicToJpeg(file) });
  const timeoutMs = FILE_UPLOAD_TIMEOUT_MS;
  // Backgrounds form a collection that takes a new one by POST, while the single photo is set by
  // PUT; that is why deleting a background needs its id and deleting the photo does not.
  return postForm<OwnProfile>("/v1/profile/me/video-backgrounds", { token, form, timeoutMs });
}

export function apiDeleteVideoBackground(token: string, backgroundId: string) {
  return apiRequest<OwnProfile>(route`/v1/profile/me/video-backgrounds/${backgroundId}`, { method: "DELETE", token });
}

export function apiListOAuthConnections(token: string) {
  return apiRequest<{ connections?: OAuthConnection[] }>("/v1/profile/me/oauth-connections", { token });
}

export function apiGetOAuthConnection(token: string, connectionId: string) {
  return apiRequest<OAuthConnectionDetails>(route`/v1/profile/me/oauth-connections/${connectionId}`, { token });
}

export function apiDeleteOAuthConnection(token: string, connectionId: string) {
  return apiRequest(route`/v1/profile/me/oauth-connections/${connectionId}`, { method: "DELETE", token });
}

export function apiGetOwnProfile(token: string) {
  return apiRequest<OwnProfile>("/v1/profile/me", { token });
}
