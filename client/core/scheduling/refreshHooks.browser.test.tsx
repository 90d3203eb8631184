import { StrictMode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { tokenOf } from "../testing/stubServer.ts";
import { type BatchedRefreshOptions, useBatchedRefresh } from "./useBatchedRefresh.ts";
import { useThrottledRefresh } from "./useThrottledRefresh.ts";

beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] }));
afterEach(() => void vi.useRealTimers());

const sessionOf = (id: string, serial = 1) => ({ accessToken: tokenOf(id, serial), user: { id } });

test("a throttled request runs the latest refresh, unless its key or its view has gone", async () => {
  const runs: string[] = [];
  const { result, rerender, unmount } = await renderHook(
    (props?: { owner: string; label: string }) =>
      useThrottledRefresh(props?.owner ?? "anna", () => runs.push(props?.label ?? "first")),
    { wrapper: StrictMode },
  );
  const request = result.current;
  request();
  await rerender({ owner: "anna", label: "latest" });
  await vi.advanceTimersByTimeAsync(1000);
  request();
  await rerender({ owner: "boris", label: "of another owner" });
  await vi.advanceTimersByTimeAsync(10_000);
  await unmount();
  request();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(runs).toEqual(["latest"]);
});

test("queued ids wait for the foreground and outlive a renewal, but never pass to another login", async () => {
  const sent: unknown[] = [];
  const options: BatchedRefreshOptions = {
    session: sessionOf("anna"),
    background: true,
    now: () => performance.now(),
    collectDue: () => [],
    run: async (token, ids) => sent.push([token, ids]),
  };
  const { result, rerender } = await renderHook(
    (change?: Partial<BatchedRefreshOptions>) => useBatchedRefresh({ ...options, ...change }),
    { wrapper: StrictMode },
  );
  const { refresh } = result.current;
  refresh(tokenOf("anna"), ["a"]);
  await vi.advanceTimersByTimeAsync(5000);
  await rerender({ session: sessionOf("anna", 2), background: false });
  await vi.advanceTimersByTimeAsync(250);
  expect(result.current.loginGeneration).toBe(0);

  refresh(tokenOf("anna"), ["queued"]);
  await rerender({ session: sessionOf("boris"), background: false });
  refresh(tokenOf("anna"), ["late"]);
  refresh(tokenOf("boris"), ["b"]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(result.current.loginGeneration).toBe(1);
  expect(sent).toEqual([
    [tokenOf("anna", 2), ["a"]],
    [tokenOf("boris"), ["b"]],
  ]);
});
