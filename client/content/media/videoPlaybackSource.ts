import type { Attachment } from "../../records/message.ts";

/** The rendition that the server has prepared for playing, else the file as it was sent. */
export function videoPlaybackSource({ kind, url, playback_status, playback_url }: Attachment): string {
  return (kind === "video" && playback_status === "ready" && playback_url?.trim()) || url;
}
