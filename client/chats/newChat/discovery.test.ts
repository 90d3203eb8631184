import { hash } from "node:crypto";
import { expect, test } from "vitest";
import { ANNA } from "../../session/testing/scriptedServer.ts";
import { createSessionRig } from "../../session/testing/sessionRig.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { newChatFeature } from "./feature.ts";

test("a list of numbers goes out as hashes, each once; lines that are none are named, and oneself is not missed", async () => {
  const { app, server, start } = createSessionRig({ features: [newChatFeature] });
  await start(server.session({ ...ANNA, phone_last4: "4567" }));
  const route = "POST /v1/contacts/discover";
  server.answer(route, () => ({ matched_users: [], matched_count: 0 }));
  const invalid = await app.do.discovery.discoverContacts("+7 999 123-45-67\r\n\n  мама \r\n89991234567");
  expect(server.sent(route)[0]?.body).toEqual({ consent: true, phone_hashes: [hash("sha256", "+79991234567")] });
  expect(invalid).toEqual(["мама"]);
  expect(app.slice(contactDiscovery).get()).toMatchObject({ contactsResult: { matched_count: 0, asked_count: 1 } });
});
