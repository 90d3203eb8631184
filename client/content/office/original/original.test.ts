import { afterEach, expect, test, vi } from "vitest";
import { downloadBlob } from "../../downloads/downloads.ts";
import { downloadOfficeOriginal, officeOriginalMaxBytes } from "./downloadOfficeOriginal.ts";
import { originalOffer } from "./originalOfferRules.ts";

const login = vi.hoisted(() => ({ end: () => {} }));
vi.mock("../../downloads/downloads.ts");
vi.mock("../../../session/record/sessionStore.ts", () => ({
  readSessionForToken: () => ({ accessToken: "renewed" }),
  watchSessionEnd: (_token: string, onEnd: () => void) => ((login.end = onEnd), () => {}),
}));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

function download(length: number, expected: number, type = "application/octet-stream", status = 200) {
  vi.stubGlobal(
    "fetch",
    async () => new Response(new Uint8Array(length), { status, headers: { "Content-Type": type } }),
  );
  return downloadOfficeOriginal("token", "a", "план.docx", false, expected);
}

test.each([
  ["ready", undefined, false, "Скачать исходный файл"],
  ["failed", "too_large", true, "Скачать непроверенный исходный файл"],
  ["blocked", "unsafe_document", true, "Скачать подозрительный исходный файл"],
  ["blocked", "unsafe_document", false, undefined],
  ["blocked", "malware_detected", true, undefined],
])("the offer for %s, %s, with a warning: %s", (status, failure_code, original_download_requires_warning, name) => {
  const preview = { status, failure_code, original_download_requires_warning };
  expect(originalOffer({ ...preview, original_download_allowed: true })?.name).toBe(name);
  expect(originalOffer(preview)).toBeUndefined();
});

test("only a whole file within the limit is saved", async () => {
  await expect(download(3, 4)).rejects.toThrow("Incomplete");
  await expect(download(0, 0)).rejects.toThrow("Incomplete");
  await expect(download(4, 4, "text/html")).rejects.toThrow("Unexpected");
  await expect(download(4, 4, undefined, 206)).rejects.toThrow("failed (206)");
  await expect(download(officeOriginalMaxBytes + 1, 0)).rejects.toThrow("client limit");
  expect(downloadBlob).not.toHaveBeenCalled();
  await download(officeOriginalMaxBytes, 0);
  expect(downloadBlob).toHaveBeenCalledOnce();
});

test("the end of the login cancels a download, and a save that waits in the host", async () => {
  const cancelled = download(4, 4);
  login.end();
  await expect(cancelled).rejects.toMatchObject({ name: "AbortError" });

  const dialog = Promise.withResolvers<string>();
  const host = { saveOfficeOriginal: vi.fn((_request: { id: string }) => dialog.promise), cancelOfficeSave: vi.fn() };
  vi.stubGlobal("velmoDesktop", host);
  const saving = download(4, 4);
  await vi.waitUntil(() => host.saveOfficeOriginal.mock.lastCall, 10_000);
  login.end();
  expect(host.cancelOfficeSave).toHaveBeenCalledExactlyOnceWith(host.saveOfficeOriginal.mock.lastCall?.[0].id);
  dialog.resolve("cancelled");
  await saving;
});
