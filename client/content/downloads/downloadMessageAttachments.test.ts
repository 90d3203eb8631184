import { expect, onTestFinished, test, vi } from "vitest";
import type { Attachment } from "../../records/message.ts";
import { clearStoredSession } from "../../session/record/sessionStore.ts";
import { downloadMessageAttachments } from "./downloadMessageAttachments.ts";

test("a file on its way to the desktop is not saved for the next person", async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("velmoDesktop", {});
  const fetching = vi.fn(
    (_address: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_resolve, reject) => signal.addEventListener("abort", () => reject(signal.reason as Error))),
  );
  vi.stubGlobal("fetch", fetching);
  const saving = downloadMessageAttachments(
    [{ url: "/v1/attachments/a", filename: "Смета.txt" } as Attachment],
    "token",
  );
  await vi.waitFor(() => expect(fetching).toHaveBeenCalledOnce());
  clearStoredSession();
  expect(await saving).toBe(true);
});
