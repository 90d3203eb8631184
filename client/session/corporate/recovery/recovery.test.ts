import { expect, test } from "vitest";
import { getSessionRecoverySnapshot, setSessionRecoverySnapshot } from "../../../core/recovery/sessionRecovery.ts";
import { refreshAccessToken } from "../../lifecycle/tokenRefresh.ts";
import { currentSession } from "../../sessionState.ts";
import { ANNA, BORIS } from "../../testing/scriptedServer.ts";
import { createSessionRig, settle } from "../../testing/sessionRig.ts";
import { clearRecoveryCredentials } from "../recoveryCredentials.ts";
import { assertRecoveryReady, finishRecoveryToSignIn, saveRecoveredSession } from "./recoveryOutcome.ts";

async function refusedSession({ refusesToken = false, atStart = false } = {}) {
  const rig = createSessionRig({ desktop: true });
  const session = rig.server.session(ANNA, { corporateLogin: true });
  if (atStart) rig.server.revokeAll();
  await rig.start(session);
  rig.host.refusesToken = refusesToken;
  if (!atStart) {
    rig.server.revokeAll();
    await expect(refreshAccessToken(rig.app)).rejects.toThrow();
  }
  rig.app.stop();
  await settle();
  return { ...rig, recovery: (getSessionRecoverySnapshot() ?? expect.fail("no recovery")).recovery };
}

test("a confirmation that the store refuses at first restores the same account, with its local data", async () => {
  const { app, server, host, recovery, start, forgotten } = await refusedSession();
  const scope = app.account;
  const reply = server.issue(ANNA);
  expect(() => saveRecoveredSession(recovery, server.issue(BORIS))).toThrow("no longer belongs");
  host.refusesWrite = true;
  expect(() => saveRecoveredSession(recovery, reply)).toThrow();
  host.refusesWrite = false;
  saveRecoveredSession(recovery, reply);
  await start();
  expect(currentSession(app)).toMatchObject({ corporateLogin: true, user: { id: ANNA.id } });
  expect([app.account === scope, forgotten]).toEqual([true, []]);
});

test.each([false, true])(
  "whoever gives it up leaves nothing on the device (refused at the start: %s)",
  async (atStart) => {
    const { app, recovery, start, state, forgotten } = await refusedSession({ atStart });
    expect(forgotten).toEqual([]);
    await finishRecoveryToSignIn(recovery);
    await start();
    expect([forgotten, app.account, state().authStep]).toEqual([[ANNA.id], null, "phone"]);
  },
);

test.each([
  [ANNA, []],
  [BORIS, [ANNA.id]],
])("closed in the middle, it keeps everything for the same person only (%#)", async (next, expected) => {
  const { app, server, start, forgotten } = await refusedSession();
  setSessionRecoverySnapshot(null);
  app.endAccount();
  await start();
  expect(forgotten).toEqual([]);
  await app.do.session.storeNewSession(server.issue(next));
  await settle();
  expect(forgotten).toEqual(expected);
});

test("nothing goes on while the host keeps the refused token", async () => {
  const { server, host, recovery, stored } = await refusedSession({ refusesToken: true });
  expect(() => saveRecoveredSession(recovery, server.issue(ANNA))).toThrow("cleanup incomplete");
  await expect(finishRecoveryToSignIn(recovery)).rejects.toThrow("not cleared");
  host.refusesToken = false;
  await clearRecoveryCredentials(recovery);
  await finishRecoveryToSignIn(recovery);
  expect([getSessionRecoverySnapshot(), stored(), host.token]).toEqual([null, null, ""]);
});

test("a session that was stored meanwhile is neither overwritten nor wiped", async () => {
  const { server, host, recovery, stored } = await refusedSession();
  host.session = server.session(BORIS);
  expect(() => assertRecoveryReady(recovery)).toThrow("Account changed");
  expect(() => saveRecoveredSession(recovery, server.issue(ANNA))).toThrow("Account changed");
  await expect(finishRecoveryToSignIn(recovery)).rejects.toThrow();
  expect(stored()?.user.id).toBe(BORIS.id);
});
