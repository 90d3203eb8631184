import { once } from "node:events";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import type { Messenger } from "../../messenger.ts";
import type { StoredAttachment, StoredFile } from "../../organisation.ts";
import { THUMBNAIL_SIDE } from "./storedAttachment.ts";

/**
 * A thumbnail is made when it is first asked for, one at a time and in a thread of its own, so that no send and no
 * other request waits for a picture. Where none can be made, the picture itself stands in.
 */
export function createThumbnails(messenger: Messenger): (attachment: StoredAttachment) => Promise<StoredFile> {
  const { files, closing } = messenger;
  const started = new WeakMap<StoredAttachment, Promise<StoredFile>>();
  let last: Promise<unknown> = Promise.resolve();

  async function make(attachment: StoredAttachment): Promise<StoredFile> {
    const { name } = attachment;
    if (closing.aborted) return attachment;
    try {
      const workerData = { path: files.pathOf(attachment), side: THUMBNAIL_SIDE };
      const worker = new Worker(join(import.meta.dirname, "thumbnailWorker.ts"), { workerData, execArgv: [] });
      const [bytes] = (await once(worker, "message")) as [Uint8Array];
      if (closing.aborted) return attachment;
      attachment.thumbnail = files.store({ name: `${name}.webp`, type: "image/webp", bytes });
      messenger.changed();
      return attachment.thumbnail;
    } catch (error) {
      if (!closing.aborted) console.warn(`The messenger server made no thumbnail of ${name}: ${String(error)}`);
      return attachment;
    }
  }

  return async (attachment) => {
    if (attachment.thumbnail) return attachment.thumbnail;
    const known = started.get(attachment);
    if (known) return known;
    const making = last.then(() => make(attachment));
    started.set(attachment, making);
    last = making;
    return making;
  };
}
