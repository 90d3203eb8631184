import { expect, test } from "vitest";
import { PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { contactDisplayName } from "../../conversations/display/conversationTexts.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { findProvider } from "../marks/providers.tsx";
import { bridgeIdentityCaption, bridgeIdentityName, describeBridgeIdentity } from "./bridgeIdentityTexts.ts";
import { resetContactName, saveContactName } from "./contactName.ts";
import { contactPageFeature } from "./feature.ts";

const { pavel, marina, olga } = PEOPLE;

test.each([
  {
    fields: {
      username: "m",
      email: "e",
      phone: "p",
      metadata: { a: "1", b: "", c: "3", d: "4" },
      provider_chat_id: "7",
    },
    texts: ["@m", "Подключение", "e · p · a: 1 · c: 3 · ID 7"],
  },
  {
    fields: { provider: "webchat", bridge_title: "Сайт", signed: true, provider_chat_id: "8" },
    texts: ["7", "Webchat · Сайт · проверен", "ID 7 · чат 8"],
  },
])("an external identity reads $texts", ({ fields, texts }) => {
  const identity = { provider: "constructor", provider_user_id: "7", ...fields };
  const caption = bridgeIdentityCaption(identity, findProvider(identity.provider)?.name);
  expect([bridgeIdentityName(identity), caption, describeBridgeIdentity(identity)]).toEqual(texts);
});

test("a private name follows the user's other device, and a late answer closes no other page", async () => {
  const { server } = await startServer();
  const { app } = await startClient(server);
  app.add(contactPageFeature);
  const shown = () => contactDisplayName(userFactsOf(app), marina.id, marina.name);

  await server.request(pavel.id, `PUT /v1/contacts/book/${marina.id}`, { first_name: "Маришка", last_name: "" });
  await until(() => shown() === "Маришка");

  app.do.contactPage.openMessageSenderContact(marina.id);
  const saving = saveContactName(app, marina.id, { firstName: "Марина", lastName: "Розница" });
  app.do.contactPage.openMessageSenderContact(olga.id);
  await saving;
  expect(shown()).toBe("Марина Розница");
  expect(app.slice(navigation).get().detailsPanel).toEqual({ type: "contact", userId: olga.id });

  await resetContactName(app, marina.id);
  await until(() => shown() === marina.name);
});
