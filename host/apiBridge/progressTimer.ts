import { messageOf } from "../../shared/untrusted.ts";

export const DESKTOP_BRIDGE_DOWNLOAD_IDLE_TIMEOUT_MS = 60_000;

/** An ordinary reply must be complete in time. A download may take as long as it keeps moving. */
export interface ProgressTimer {
  signal: AbortSignal;
  startResponse(response: Response): void;
  progress(): void;
  abort(reason: string): void;
  cleanup(): void;
}

export function createBridgeAbortController(label: string, timeoutMs: number): ProgressTimer {
  const controller = new AbortController();
  const abort = (reason: string) => controller.abort(new Error(reason));
  const arm = (delay: number) => setTimeout(abort, delay, `${label} timed out after ${delay}ms without progress`);
  let timer = arm(timeoutMs);
  let downloading = false;

  return {
    signal: controller.signal,
    abort,
    startResponse(response) {
      if (controller.signal.aborted || !isDownload(response)) return;
      downloading = true;
      clearTimeout(timer);
      timer = arm(DESKTOP_BRIDGE_DOWNLOAD_IDLE_TIMEOUT_MS);
    },
    progress() {
      if (downloading && !controller.signal.aborted) timer.refresh();
    },
    cleanup() {
      downloading = false;
      clearTimeout(timer);
    },
  };
}

export function isAbortLikeError(error: unknown): boolean {
  if (error instanceof Error && error.name === "AbortError") return true;
  return /\b(abort|aborted|timed out)\b/i.test(messageOf(error));
}

function isDownload({ ok, headers }: Response): boolean {
  const isMedia = /^(video\/|audio\/|image\/|application\/(octet-stream|pdf)\s*(;|$))/i;
  // Only files come with a disposition. A page that saves one asks for it as if to show it.
  const isFile = /^(attachment|inline)\s*(;|$)/i;
  return (
    ok && (isMedia.test(headers.get("content-type") ?? "") || isFile.test(headers.get("content-disposition") ?? ""))
  );
}
