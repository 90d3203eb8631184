import type { Attachment } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { statedRatio } from "./mediaSize.ts";

export interface MediaGeometryCache {
  get(attachment: Attachment): number | undefined;
  /** Whether the album has to be laid out again. */
  remember(attachment: Attachment, ratio: number): boolean;
}

/** A thumbnail's sides are rounded to whole pixels, which is no reason to move the thread. */
const SAME_SHAPE = 0.02;
const USUAL_VIDEO = 16 / 9;

/** The shapes of pictures, so that an album has its form before they have loaded and keeps it when drawn again. */
export const mediaGeometryCache = defineResource("mediaGeometry", "account", (): MediaGeometryCache => {
  const learnt = new Map<string, number>();
  // A sent file gets another id when the server confirms it, but keeps its name and size.
  const likeness = ({ filename, size_bytes }: Attachment) => `${size_bytes} ${filename}`;
  const get = (attachment: Attachment) =>
    learnt.get(attachment.id) ??
    statedRatio(attachment) ??
    learnt.get(likeness(attachment)) ??
    (attachment.kind === "video" ? USUAL_VIDEO : undefined);
  return {
    get,
    remember(attachment, ratio) {
      if (Math.abs((get(attachment) ?? 0) / ratio - 1) < SAME_SHAPE) return false;
      learnt.set(attachment.id, ratio).set(likeness(attachment), ratio);
      return true;
    },
  };
});
