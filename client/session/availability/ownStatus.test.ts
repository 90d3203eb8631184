import { expect, test } from "vitest";
import type { OwnStatusReply } from "../../records/status.ts";
import { refreshAccessToken } from "../lifecycle/tokenRefresh.ts";
import { ANNA, offline } from "../testing/scriptedServer.ts";
import { createSessionRig, passTime, settle } from "../testing/sessionRig.ts";
import { createAvailabilityHandlers } from "./availabilityHandlers.ts";
import { ownStatus } from "./ownStatus.ts";
import { applyOwnCallActivityEvent, applyOwnStatusEvent, ownStatusEffect } from "./ownStatusReading.ts";

const READ = "GET /v1/profile/me/status";
const SAVE = "PUT /v1/profile/me/status";

async function signedIn() {
  const rig = createSessionRig({
    features: [{ handlers: { availability: createAvailabilityHandlers }, effects: [ownStatusEffect] }],
  });
  const answer = (reply: OwnStatusReply) => rig.server.answer(READ, () => ({ editor_enabled: true, ...reply }));
  answer({ status: { kind: "available", revision: 0 } });
  await rig.start(rig.server.session(ANNA));
  return {
    ...rig,
    answer,
    own: () => rig.app.slice(ownStatus).get(),
    token: () => rig.state().session?.accessToken ?? "",
    status: () => rig.state().session?.availabilityStatus,
  };
}

test("the editor is offered only while the server has said so within a minute", async () => {
  const { app, server, answer, own } = await signedIn();
  const offered = [own().statusEditorEnabled];
  for (const next of [
    () => answer({ editor_enabled: undefined }),
    () => answer({}),
    () => server.answer(READ, offline),
    () => answer({}),
  ]) {
    next();
    await passTime(30_000);
    offered.push(own().statusEditorEnabled);
  }
  expect(offered).toEqual([true, false, true, false, true]);

  server.hold(READ);
  await passTime(60_000);
  app.do.availability.openStatusEditor();
  expect(own()).toMatchObject({ statusEditorEnabled: false, statusDialogOpen: false });
});

test("the newest revision holds, whether it comes by poll or by event", async () => {
  const { app, answer, token, status, stored } = await signedIn();
  expect(status()).toBeUndefined();
  applyOwnStatusEvent(app, { user_id: ANNA.id, kind: "away", status_revision: 4 }, token());
  answer({ status: { kind: "available", revision: 3 } });
  await passTime(30_000);
  expect(stored()?.availabilityStatus).toMatchObject({ kind: "away", revision: 4 });

  answer({ status: { kind: "available", revision: 6 } });
  applyOwnStatusEvent(app, { user_id: ANNA.id, kind: "vacation", status_revision: 9, replayed: true }, token());
  await settle();
  expect(status()).toEqual({ kind: "available", revision: 6 });
});

test("an own call shows after its event and ends at its deadline", async () => {
  const { app, answer, token, own } = await signedIn();
  const server_time = "2031-05-01T09:00:00Z";
  const call_activity = {
    kind: "on_call",
    revision: 1,
    observed_at: server_time,
    valid_until: "2031-05-01T09:00:10Z",
  } as const;
  answer({ server_time, call_activity });
  applyOwnCallActivityEvent(app, { user_id: ANNA.id, call_activity }, token());
  await settle();
  expect(own().ownCallActivity?.kind).toBe("on_call");
  await passTime(10_000);
  expect(own().ownCallActivity).toBeUndefined();
});

test("a save that a token renewal overtakes still closes the editor", async () => {
  const { app, server, own, status } = await signedIn();
  server.answer(SAVE, () => ({ status: { kind: "away", revision: 1 } }));
  const release = server.hold(SAVE);
  app.do.availability.openStatusEditor();
  const saving = app.do.availability.saveUserStatus({ kind: "away" });
  await refreshAccessToken(app);
  await settle();
  expect(own().statusDialogOpen).toBe(true);
  release();
  await saving;
  expect([own().statusDialogOpen, status()?.kind]).toEqual([false, "away"]);
});
