/*
 * Extends the session rig with a server that offers corporate sign-on. The route constants and the
 * answer builders describe one transaction, `TRANSACTION_ID`, from discovery through start and
 * status to exchange. By default it starts, stays pending, and can be exchanged for a sign-in as
 * `USER`. Tests swap single answers through `server.answer`, create one of the three clients, and
 * use `raiseLink` to deliver the link that would come back from the browser.
 */
import { onTestFinished, vi } from "vitest";
import type { DesktopEvent } from "../../../shared/desktop/bridge.ts";
import type { JsonRecord } from "../../records/json.ts";
import { ANNA } from "./scriptedServer.ts";
import { createSessionRig } from "./sessionRig.ts";
import { createSsoLinkClient, createSsoLoginClient, createSsoReauthClient } from "../corporate/client/ssoClient.ts";

/**
 * Cuts 32 placeholders into groups of 8, 4, 4, 4 and 12, then fills them with the digit: 1 gives
 * `11111111-1111-1111-1111-111111111111`. Takes a single digit, as more would make the groups too
 * long.
 */
export const uuid = (digit: number) =>
  "x"
    .repeat(32)
    .replace(/(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-")
    .replaceAll("x", String(digit));
export const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();

export const USER = { ...ANNA, id: uuid(1) };
export const TRANSACTION_ID = uuid(2);
export const REFERENCE = "r".repeat(43);
export const BANK = { id: "bank", display_name: "Банк" };

export const DISCOVERY = "GET /.well-known/velmo";
export const START = "POST /v1/auth/sso/transactions";
export const STATUS = `${START}/${TRANSACTION_ID}/status`;
export const EXCHANGE = `${START}/${TRANSACTION_ID}/exchange`;
export const CANCEL = `${START}/${TRANSACTION_ID}/cancel`;

/**
 * `auth` is spread last, so a test replaces single fields such as `sso_policy` and keeps the rest.
 */
export function discoveryWith(auth: JsonRecord = {}, instance_id = uuid(9)) {
  return () => ({
    schema_version: 1,
    api_version: 1,
    instance_id,
    display_name: "Банк",
    auth: { methods: ["oidc", "phone_otp"], sso_policy: "optional", providers: [BANK], ...auth },
    push: { mode: "none" },
  });
}

/**
 * The expiry is worked out at each request, ten minutes from the fake clock's time at that moment,
 * and not when the answer is registered.
 */
export function started(fields: JsonRecord = {}) {
  return () => ({ id: TRANSACTION_ID, authorization_url: "https://id.example/", expires_at: inMinutes(10), ...fields });
}

export function statusIs(status: string, fields: JsonRecord = {}) {
  return () => ({ id: TRANSACTION_ID, status, expires_at: inMinutes(10), completion_reference: REFERENCE, ...fields });
}

/** For tests: the session rig on a server with corporate sign-on, where a transaction stays pending until told otherwise. */
export function createSsoRig({ desktop = true } = {}) {
  const rig = createSessionRig({ desktop });
  const { server, host, storage } = rig;
  const listeners = new Set<(event: DesktopEvent) => void>();
  host.bridge.openExternal = async () => ({ ok: true });
  // Subscribing returns its own unsubscribe function, and `raiseLink` reaches only those still in
  // the set.
  host.bridge.subscribe = (listener) => (listeners.add(listener), () => void listeners.delete(listener));
  storage.set("velmo.device.id", "device");
  // A real digest is made in another thread, which turns of the event loop don't wait for.
  const digest = vi.spyOn(crypto.subtle, "digest").mockResolvedValue(new ArrayBuffer(32));
  onTestFinished(() => digest.mockRestore());

  server.answer(DISCOVERY, discoveryWith());
  server.answer(START, started());
  server.answer(STATUS, statusIs("pending"));
  server.answer(EXCHANGE, () => server.issue(USER));

  // Its controller is not kept, so this signal never aborts. A test of cancelling needs a signal
  // of its own.
  const { signal } = new AbortController();
  // Issued by the scripted server and not made up, because `fetch` answers 401 to a token it does
  // not know.
  const { access_token } = server.issue(USER);
  const context = {
    getAccessToken: () => access_token,
    userId: USER.id,
    deviceId: "device",
    assertCurrent: vi.fn(),
  };
  return {
    ...rig,
    signal,
    context,
    login: () => createSsoLoginClient(signal),
    link: () => createSsoLinkClient(signal, context),
    reauthenticate: () => createSsoReauthClient(signal, context),
    raiseLink(url: string) {
      // Goes through a copy, so a listener added while the link is being delivered does not
      // receive that same link.
      for (const listener of Array.from(listeners)) listener({ channel: "deep-link", payload: { url } });
    },
  };
}
