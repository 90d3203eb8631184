/*
 * Makes the video and Markdown attachments of a recorded meeting from the shipped samples, with a
 * new id at each call so that every meeting has attachments of its own.
 */
import { randomUUID } from "node:crypto";
import { shippedFile } from "../../fileStore.ts";
import type { StoredAttachment } from "../../organisation.ts";

const SAMPLES = "resources/recaps/samples";

/** Three minutes of slides, with a murmur where people would speak. */
export function meetingVideo(): StoredAttachment {
  const file = shippedFile(`${SAMPLES}/meeting.mp4`, "video/mp4", "Запись встречи.mp4");
  return { ...file, id: randomUUID(), kind: "video", width: 640, height: 360, playback: "ready" };
}

export function recapFile(title: string): StoredAttachment {
  // Characters that Windows forbids in file names become spaces: "A/B" gives "A B".
  const name = `Итоги встречи. ${title.replaceAll(/[\\/:*?"<>|]/g, " ")}.md`;
  return { ...shippedFile(`${SAMPLES}/recap.md`, "text/markdown", name), id: randomUUID(), kind: "file" };
}
