import { expect, test } from "vitest";
import { createTestHost, DISCOVERY, SERVER } from "../testing/testHost.ts";
import { ensureDesktopServerIdentity } from "./serverIdentity.ts";

test("a confirmed server is known by what it offers now, not by what it offered when it was selected", async () => {
  const auth = { methods: ["authenticator"], sso_policy: "optional" };
  const host = createTestHost(
    { VELMO_DESKTOP_API_ORIGIN: SERVER.origin },
    { fetch: async () => Response.json({ ...DISCOVERY, auth }) },
  );
  host.profile.selectedServer = host.profile.preferences.active = SERVER;
  await ensureDesktopServerIdentity(host);
  expect(host.profile.preferences.active).toEqual({ ...SERVER, methods: ["authenticator"] });
});
