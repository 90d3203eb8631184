import { expect, test } from "vitest";
import { createBridgeAbortController } from "../apiBridge/progressTimer.ts";
import { callUpstream } from "../apiBridge/upstream.ts";
import { createTestHost, DISCOVERY, SERVER } from "../testing/testHost.ts";
import { ensureDesktopServerIdentity } from "./serverIdentity.ts";

test("a server is known by what it offers now, not by what it offered when it was selected or the run began", async () => {
  let methods = ["authenticator"];
  const auth = () => ({ methods, sso_policy: "optional" });
  const host = createTestHost({}, { fetch: async () => Response.json({ ...DISCOVERY, auth: auth() }) });
  Object.assign(host.profile, { selectedServer: SERVER, apiOrigin: SERVER.origin });
  await ensureDesktopServerIdentity(host);
  expect(host.profile.preferences.active).toEqual({ ...SERVER, methods });

  methods = ["phone_otp"];
  const target = new URL("/.well-known/velmo", SERVER.origin);
  const timer = createBridgeAbortController("Test", 1000);
  const { response } = await callUpstream(host, { target, method: "GET", headers: new Headers(), body: null }, timer);
  timer.cleanup();
  expect(await response.json()).toMatchObject({ auth: auth() });
  expect(host.profile.preferences.active).toEqual({ ...SERVER, methods });
});
