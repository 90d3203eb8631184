import { useState } from "react";
import type { Attachment } from "../../records/message.ts";
import { DOWNLOAD_FAILED_TEXT, downloadMessageAttachments } from "../downloads/downloadMessageAttachments.ts";

/** A failure belongs to its file: the next one of a gallery starts without it. */
export function useDownload(attachment: Attachment, token: string) {
  const [last, setLast] = useState<{ id: string; state: "running" | "done" | "failed" }>();
  const { id } = attachment;
  const state = last?.id === id ? last.state : undefined;
  return {
    busy: state === "running",
    error: state === "failed" ? DOWNLOAD_FAILED_TEXT : "",
    async start() {
      setLast({ id, state: "running" });
      setLast({ id, state: (await downloadMessageAttachments([attachment], token)) ? "done" : "failed" });
    },
  };
}
