import { afterEach, expect, test, vi } from "vitest";
import { resolveSettings } from "../startup/settings.ts";
import { forcePdfInlineHeaders, getBridgeRequestTimeoutMs, toProxyHeaders } from "./headers.ts";
import { createBridgeAbortController } from "./progressTimer.ts";

afterEach(() => void vi.useRealTimers());

test("letters beyond Latin-1 travel percent-encoded", () => {
  expect(toProxyHeaders({ "X-Name": ["é я", "😀\ud800"] }).get("x-name")).toBe("é %D1%8F, %F0%9F%98%80%EF%BF%BD");
});

test.each([
  ["/file", 'attachment; filename="a.PDF"; size=1', 'inline; filename="a.PDF"; size=1', "application/pdf"],
  ["/a.pdf", "attachment", "inline", "application/pdf"],
  ["/a.zip?name=.pdf", 'attachment; filename="a.zip"', 'attachment; filename="a.zip"', "application/octet-stream"],
])("%s offered as «%s» arrives as «%s»", (path, offered, disposition, type) => {
  const headers = { "Content-Type": "application/octet-stream", "Content-Disposition": offered };
  expect(forcePdfInlineHeaders(headers, new URL(path, "https://chat.example"))).toEqual({
    "Content-Type": type,
    "Content-Disposition": disposition,
  });
});

test("a caller gets more time than the default, but never less and never more than the maximum", () => {
  const granted = (wish?: string) =>
    getBridgeRequestTimeoutMs({ "x-velmo-bridge-timeout-ms": wish }, resolveSettings({}, {}));
  expect([undefined, "abc", "-5", "1000", "30000ms", "99999999999"].map(granted)).toEqual([
    15_000, 15_000, 15_000, 15_000, 30_000, 14_400_000,
  ]);
});

test.each([
  [200, { "content-type": "Video/MP4" }, true],
  [200, { "content-type": "application/pdf; v=1" }, true],
  [200, { "content-disposition": "attachment; filename=a.json" }, true],
  [200, { "content-type": "application/json" }, false],
  [404, { "content-type": "image/png" }, false],
])("a reply %i %o may take as long as it keeps moving: %s", (status, headers, isDownload) => {
  vi.useFakeTimers();
  const timer = createBridgeAbortController("Call", 15_000);
  timer.startResponse(new Response(null, { status, headers }));
  for (let chunk = 0; chunk < 20; chunk++) {
    vi.advanceTimersByTime(10_000);
    timer.progress();
  }
  expect(timer.signal.aborted).toBe(!isDownload);
  vi.advanceTimersByTime(60_000);
  expect(timer.signal.reason.message).toBe(`Call timed out after ${isDownload ? 60000 : 15000}ms without progress`);
});
