/*
 * Checks when crash reporting starts and what then leaves the page. A fake host has reporting
 * enabled throughout, so the packaged flag alone decides, and a stubbed fetch collects the
 * envelopes that would be sent.
 */
import { afterEach, expect, test, vi } from "vitest";
import { initializeDesktopCrashReporting } from "./initializeDesktopCrashReporting.ts";

afterEach(() => void vi.unstubAllGlobals());

function runInHost(isPackaged: boolean): void {
  const crashReporting = { enabled: true, dsn: "https://key@errors.example/1", rendererAssetFilenames: [] };
  vi.stubGlobal("velmoDesktop", { getState: async () => ({ platform: "linux", isPackaged, crashReporting }) });
}

test("a browser page and a development build report nothing", async () => {
  // No host is stubbed yet, which is the case of a plain browser page.
  expect(await initializeDesktopCrashReporting()).toBe(false);
  runInHost(false);
  expect(await initializeDesktopCrashReporting()).toBe(false);
});

test("an error of the page reaches the host with its kind, but without its text or the page's address", async () => {
  const sent: string[] = [];
  runInHost(true);
  vi.stubGlobal("fetch", async (url: string, { body }: RequestInit) => {
    // Wrapping the body in a Response reads it as text whether it is a string or bytes.
    if (url.includes("envelope")) sent.push(await new Response(body).text());
  });
  expect(await initializeDesktopCrashReporting()).toBe(true);

  const error = new TypeError("Анна: привет");
  // Calls the installed handler directly, as a really uncaught error would fail the test run.
  window.onerror?.(error.message, location.href, 1, 1, error);
  await expect.poll(() => sent.join()).toContain('"value":"TypeError"');
  expect(sent.join()).toContain('"desktop_platform":"desktop-linux"');
  for (const secret of ["Анна", location.host, navigator.userAgent]) expect(sent.join()).not.toContain(secret);
});
