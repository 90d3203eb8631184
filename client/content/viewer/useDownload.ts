import { useState } from "react";
import type { Attachment } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import {
  DOWNLOAD_FAILED_TEXT,
  downloadMessageAttachments,
  runningDownloads,
} from "../downloads/downloadMessageAttachments.ts";

/** Busy whoever has started it. A failure belongs to its file: the next one of a gallery starts without it. */
export function useDownload(attachment: Attachment, token: string) {
  const app = useApp();
  const { id } = attachment;
  const busy = useSlice(runningDownloads, ({ ids }) => ids.includes(id));
  const [failedId, setFailedId] = useState("");
  return {
    busy,
    error: failedId === id && !busy ? DOWNLOAD_FAILED_TEXT : "",
    async start() {
      setFailedId((await downloadMessageAttachments(app, [attachment], token)) ? "" : id);
    },
  };
}
