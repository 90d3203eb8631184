import { expect, onTestFinished, test, vi } from "vitest";
import type { Attachment } from "../../records/message.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { clearStoredSession } from "../../session/record/sessionStore.ts";
import { downloadMessageAttachments, runningDownloads } from "./downloadMessageAttachments.ts";

test("files on their way to the desktop are marked, fetched once and four at a time, and not saved for the next person", async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("velmoDesktop", {});
  const fetching = vi.fn(
    (_address: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_resolve, reject) => signal.addEventListener("abort", () => reject(signal.reason as Error))),
  );
  vi.stubGlobal("fetch", fetching);
  const app = createAppRuntime([]);
  const running = () => app.slice(runningDownloads).get().ids;
  const files = ["1", "2", "3", "4", "5", "6", "7"].map(
    (id) => ({ id, url: `/v1/attachments/${id}`, filename: "Смета.txt" }) as Attachment,
  );

  const saving = downloadMessageAttachments(app, files, "token");
  expect(running()).toHaveLength(7);
  expect(await downloadMessageAttachments(app, files, "token")).toBe(true);
  await vi.waitFor(() => expect(fetching).toHaveBeenCalledTimes(4), 10_000);
  clearStoredSession();
  expect([await saving, running(), fetching.mock.calls.length]).toEqual([true, [], 4]);
});
