import { expect, test } from "vitest";
import { loginSignal } from "../login.ts";
import { currentSession } from "../sessionState.ts";
import { ANNA, BORIS } from "../testing/scriptedServer.ts";
import { createSessionRig } from "../testing/sessionRig.ts";
import { handlePhoneAttached } from "./phoneAttachment.ts";
import { handleReauthenticated } from "./reauthentication.ts";

async function corporateSession() {
  const rig = createSessionRig({ desktop: true });
  await rig.start(rig.server.session(ANNA, { corporateLogin: true }));
  return { ...rig, held: currentSession(rig.app) ?? expect.fail() };
}

test("a confirmation replaces the tokens only for the same user on the same device", async () => {
  const { app, server, held, stored } = await corporateSession();
  const reply = server.issue(ANNA);
  const login = loginSignal(app);
  const foreign = [{ user: BORIS }, { current_device: { device_id: "other" } }, { refresh_token: held.refreshToken }];
  for (const fields of foreign) {
    expect(() => handleReauthenticated(app, { ...reply, ...fields }, held.accessToken)).toThrow("no longer");
  }
  handleReauthenticated(app, reply, held.accessToken);
  handleReauthenticated(app, reply, held.accessToken);
  expect([stored()?.accessToken, currentSession(app)?.accessToken]).toEqual([reply.access_token, reply.access_token]);
  expect(() => handleReauthenticated(app, server.issue(ANNA), held.accessToken)).toThrow("no longer");
  // A call goes on.
  expect(login.aborted).toBe(false);
});

test("an attached phone shows only once it is saved for this account", async () => {
  const { app, host, held, stored } = await corporateSession();
  const phone = { user_id: ANNA.id, has_phone: true, phone_last4: "4567" };
  const attach = (fields = {}) => handlePhoneAttached(app, { ...phone, ...fields });
  expect(() => attach({ user_id: BORIS.id })).toThrow("account changed");
  host.refusesWrite = true;
  expect(attach).toThrow();
  expect(currentSession(app)).toBe(held);
  host.refusesWrite = false;
  attach();
  expect([stored()?.user.phone_last4, currentSession(app)?.user.phone_last4]).toEqual(["4567", "4567"]);
});
