import { expect, test } from "vitest";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { callsFeature } from "../../calls/state/feature.ts";
import { calls } from "../../calls/state/callState.ts";
import { startClient, startServer } from "../../conversations/testing/runningClient.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { spacesFeature } from "../../spaces/feature.ts";
import { loadSpaceRoster, loadSpaceTelephonySection } from "../../spaces/spaceLoading.ts";
import { openSpace } from "../../spaces/spaceState.ts";
import { telephonyFeature } from "./feature.ts";
import { handleCreatePhoneConversation } from "./phoneCall.ts";
import {
  deleteEntry,
  handleCreateSipTrunk,
  handleMakeSipAccountDefault,
  refreshSipRegistrationStatus,
} from "./telephonyActions.ts";

const PHONE_CHATS = "POST /v1/telephony/conversations";
const { signal } = new AbortController();

async function onPage() {
  const { server } = await startServer();
  const client = await startClient(server);
  const { app } = client;
  for (const feature of [spacesFeature, telephonyFeature, { handlers: callsFeature.handlers }]) app.add(feature);
  app.do.navigation.openDetailsPanel({ type: "space-telephony", spaceId: BANK_SPACE_ID });
  await loadSpaceRoster(app, BANK_SPACE_ID, signal);
  await loadSpaceTelephonySection(app, BANK_SPACE_ID, signal);
  return {
    ...client,
    server,
    telephony: () => app.slice(openSpace).get().spaceSnapshot?.telephony,
    errorText: () => app.slice(statusLine).get().errorText,
    call: () =>
      handleCreatePhoneConversation(app, {
        spaceId: BANK_SPACE_ID,
        phoneNumberOrExtension: "8 (999) 123-45-67",
        startCall: true,
      }),
  };
}

test("two presses add one trunk, and a lost answer is told", async () => {
  const { app, server, telephony, errorText } = await onPage();
  const add = () => handleCreateSipTrunk(app, { title: "Филиал", sipDomain: "sip.example", active: true });
  expect(await Promise.all([add(), add()])).toEqual([true, false]);
  expect(telephony()?.sip_trunks?.map(({ title }) => title)).toEqual(["Головной офис", "Филиал"]);
  server.faults.drop("POST /v1/spaces/:id/telephony/sip-trunks", { times: 1, lose: "answer" });
  expect(await add()).toBe(false);
  expect(errorText()).toContain("Не удалось добавить SIP-транк");
});

test("an account that becomes the default keeps its other settings", async () => {
  const { app, telephony } = await onPage();
  const held = () => telephony()?.sip_accounts?.find(({ label }) => label === "Эквайринг");
  const account = held();
  if (!account) throw new Error("The sample has lost an account");
  await handleMakeSipAccountDefault(app, account);
  const { id, sip_username, active } = account;
  expect(held()).toMatchObject({ id, sip_username, active, is_default_outbound: true });
});

test("a refresh shows what a colleague has added", async () => {
  const { app, server, telephony } = await onPage();
  const trunk = { title: "Филиал", sip_domain: "sip.example", active: true };
  await server.request(PEOPLE.pavel.id, `POST /v1/spaces/${BANK_SPACE_ID}/telephony/sip-trunks`, trunk);
  await refreshSipRegistrationStatus(app, BANK_SPACE_ID, signal);
  expect(telephony()?.sip_trunks?.map(({ title }) => title)).toEqual(["Головной офис", "Филиал"]);
});

test("a refresh that comes after a deletion does not bring the account back", async () => {
  const { app, server, telephony } = await onPage();
  const [deleted, ...others] = telephony()?.sip_accounts ?? [];
  const held = server.faults.hold("GET /v1/spaces/:id/telephony");
  const refreshing = refreshSipRegistrationStatus(app, BANK_SPACE_ID, signal);
  await held.next();
  expect(await deleteEntry(app, "account", deleted?.id ?? "")).toBe(true);
  held.remove();
  await refreshing;
  expect(telephony()?.sip_accounts?.map(({ id }) => id)).toEqual(others.map(({ id }) => id));
});

test("a number is called once for two presses, and its chat opens with the call", async () => {
  const { app, server, open, list, call } = await onPage();
  await Promise.all([call(), call()]);
  expect(server.requests(PHONE_CHATS).length).toBe(1);
  const chat = list().byId.get(open().activeConversationId);
  expect(chat).toMatchObject({ type: "telephony_dm", title: "+79991234567" });
  expect(app.slice(navigation).get().detailsPanel).toBeNull();
  const { callsById, activeCallId } = app.slice(calls).get();
  expect(callsById[activeCallId]).toMatchObject({ origin_conversation_id: chat?.id, status: "ringing" });
});

test("a call that is answered while a number is dialled stays, and the number is hung up", async () => {
  const { app, server, open, call } = await onPage();
  const held = server.faults.hold(PHONE_CHATS);
  const calling = call();
  const request = await held.next();
  const { id } = await server.calls.start(PEOPLE.marina.id, PEOPLE.pavel.id, "audio");
  await app.do.calls.answerCall(id, false);
  request.release();
  await calling;
  expect([app.slice(calls).get().activeCallId, open().activeConversationId]).toEqual([id, ""]);
  await expect.poll(() => server.requests("POST /v1/calls/:id/leave").length).toBe(1);
});

test("whoever goes elsewhere while the number is dialled stays there", async () => {
  const { app, server, open, openChat, list, call } = await onPage();
  const held = server.faults.hold(PHONE_CHATS);
  const calling = call();
  const request = await held.next();
  await openChat(CHATS.launch.id);
  request.release();
  await calling;
  expect(open().activeConversationId).toBe(CHATS.launch.id);
  expect(app.slice(calls).get().activeCallId).toBe("");
  expect(list().conversations.some(({ type }) => type === "telephony_dm")).toBe(true);
});
