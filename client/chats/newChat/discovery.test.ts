import { hash } from "node:crypto";
import { expect, test } from "vitest";
import { ANNA } from "../../session/testing/scriptedServer.ts";
import { createSessionRig } from "../../session/testing/sessionRig.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { newChatFeature } from "./feature.ts";

test("looking for contacts sends each number once, as a hash, and names the lines that are none", async () => {
  const { app, server, start } = createSessionRig({ features: [newChatFeature] });
  await start(server.session(ANNA));
  const route = "POST /v1/contacts/discover";
  server.answer(route, () => ({ matched_users: [], matched_count: 0 }));
  app.slice(contactDiscovery).set({ contactsInput: "+7 999 123-45-67\r\n\n  мама \r\n89991234567" });
  await app.do.discovery.discoverContacts();
  expect(server.sent(route)[0]?.body).toEqual({ consent: true, phone_hashes: [hash("sha256", "+79991234567")] });
  expect(app.slice(contactDiscovery).get()).toMatchObject({
    contactsErrors: ["мама"],
    contactsResult: { matched_count: 0 },
  });
});
