/*
 * Runs both permission hooks in a real browser against a stubbed server, whose requests are taken
 * one by one with `next()` and answered by hand. Holding an answer back lets the tests look at the
 * state in between, and lets an old request be answered after the user has changed. The roster
 * test follows one hook through a snapshot, a failure, a retry and a new session. The group test
 * follows the token, invalidation and a change of user.
 */
import { StrictMode } from "react";
import { expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import type { SpaceRoster } from "../../records/space.ts";
import { stubServer, tokenOf } from "../testing/stubServer.ts";
import { useGroupPermissions } from "./useGroupPermissions.ts";
import { type SpaceRosterOptions, useSpaceRoster } from "./useSpaceRoster.ts";

const rosterOf = (id: string): SpaceRoster => ({
  space: { id, title: id },
  members: [{ user_id: "anna", role: "admin" }],
});

test("a roster is loaded only where the snapshot lacks it, and known rights last no longer than the session", async () => {
  const server = stubServer();
  // The snapshot is of the open space and lists the user, which are the two conditions for doing
  // without a request.
  const base = { token: "t", sessionKey: "first", userId: "anna", spaceId: "open", snapshot: rosterOf("open") };
  const { result, rerender, act } = await renderHook((change?: Partial<SpaceRosterOptions>) =>
    useSpaceRoster({ ...base, ...change }),
  );
  expect(result.current).toMatchObject({ roster: base.snapshot, loading: false, permissionSpaceId: "open" });
  expect(server.requests).toEqual([]);

  // The snapshot still describes "open", so "other" has to be requested. Until its roster arrives,
  // the rights stay those of "open", even through the failure.
  await rerender({ spaceId: "other" });
  expect(result.current).toMatchObject({ roster: undefined, loading: true, permissionSpaceId: "open" });
  (await server.next()).answer({}, { status: 500 });
  await expect.poll(() => result.current.error).toBe("Не удалось загрузить участников пространства.");
  await act(() => result.current.retry());
  (await server.next()).answer(rosterOf("other"));
  await expect.poll(() => result.current.permissionSpaceId).toBe("other");

  // The space is the same, but the session key is part of the load's key, so the roster is dropped
  // and the known rights are emptied at once.
  await rerender({ spaceId: "other", sessionKey: "second" });
  expect(result.current).toMatchObject({ roster: undefined, loading: true, permissionKey: "" });
});

test("group details survive a new token, reload when invalidated, and are discarded for another user", async () => {
  const server = stubServer();
  const [apply, discard] = [vi.fn(), vi.fn()];
  const sessionOf = (id: string, serial = 1) => ({ accessToken: tokenOf(id, serial), user: { id } });
  const { result, rerender, act } = await renderHook(
    (session = sessionOf("anna")) => {
      // An admin reads by the manager road even without having joined, so the answer is passed on
      // unchanged.
      const target = { spaceId: "s", conversationId: "g", role: "admin", joined: false } as const;
      return useGroupPermissions({ session, permissionKey: "rights", target, apply, discard });
    },
    { initialProps: sessionOf("anna"), wrapper: StrictMode },
  );
  (await server.next()).answer({ member_count: 1 });
  await expect.poll(() => apply.mock.calls).toEqual([[{ member_count: 1 }]]);
  // Mounting has already called `discard`, and StrictMode runs the mount effects twice. Clearing
  // the count leaves only the later calls.
  discard.mockClear();

  // A new token for the same user reloads nothing by itself. The reload comes from invalidating
  // the whole space, and it must carry the newer token.
  await rerender(sessionOf("anna", 2));
  await act(() => result.current("s"));
  const reload = await server.next();
  expect(reload.headers.get("Authorization")).toBe(`Bearer ${tokenOf("anna", 2)}`);
  expect(discard).not.toHaveBeenCalled();

  // The change of user aborts the reload under way, so its late answer of 2 is never applied,
  // while the new loader's answer of 3 is.
  await rerender(sessionOf("boris"));
  reload.answer({ member_count: 2 });
  (await server.next()).answer({ member_count: 3 });
  await expect.poll(() => apply.mock.calls).toEqual([[{ member_count: 1 }], [{ member_count: 3 }]]);
  expect(discard).toHaveBeenCalledOnce();
});
