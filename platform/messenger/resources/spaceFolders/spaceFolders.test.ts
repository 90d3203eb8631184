import { expect, test } from "vitest";
import type { VirtualUser } from "../../../../client/records/agent.ts";
import type { ConversationSummary } from "../../../../client/records/conversation.ts";
import type { SpaceFolder } from "../../../../client/records/folder.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { callerAs, testServer } from "../../testClient.ts";

const SPACE = `/v1/spaces/${BANK_SPACE_ID}`;

async function people() {
  const server = await testServer();
  function as(person: { id: string }) {
    const call = callerAs(server, person);
    return Object.assign(call, {
      folders: async (query = "") =>
        (await call<{ folders: SpaceFolder[] }>(`GET ${SPACE}/folders${query}`)).folders.map(
          ({ folder }) => folder.title,
        ),
      chats: async () => (await call<{ conversations: ConversationSummary[] }>("GET /v1/conversations")).conversations,
    });
  }
  return { owner: as(PEOPLE.pavel), anna: as(PEOPLE.anna), ilya: as(PEOPLE.ilya), olga: as(PEOPLE.olga) };
}

test("a strict folder, made once, is seen by its list and managed by its maker and those who run the space", async () => {
  const { owner, anna, ilya, olga } = await people();
  const body = { title: "Тихая", visibility: "strict_members", member_ids: [PEOPLE.ilya.id], client_request_id: "1" };
  const { folder } = await anna<SpaceFolder>(`POST ${SPACE}/folders`, body);
  expect(await anna(`POST ${SPACE}/folders`, body)).toMatchObject({ folder: { id: folder.id } });
  const path = `${SPACE}/folders/${folder.id}`;
  expect(await ilya.folders()).toContain("Тихая");
  expect(await owner.folders()).not.toContain("Тихая");
  expect([await ilya.folders("?scope=manageable"), await anna.folders("?scope=manageable")]).toEqual([[], ["Тихая"]]);
  expect([(await ilya(`DELETE ${path}`)).http, (await olga(`DELETE ${path}`)).http]).toEqual([403, 404]);

  await owner(`POST ${path}/agent-links`, { virtual_user_id: PEOPLE.vera.id });
  const hasLink = async (person: typeof ilya) => (await person.chats()).some((chat) => chat.space_link_id);
  expect([await hasLink(ilya), await hasLink(olga)]).toEqual([true, false]);
  await anna(`DELETE ${path}`);
  expect(await hasLink(ilya)).toBe(false);
});

test("a chat hidden in a folder returns to the space's list when the folder goes", async () => {
  const { owner } = await people();
  const { folder } = await owner<SpaceFolder>(`POST ${SPACE}/folders`, { title: "Новая" });
  const group = { title: "Скрытая", space_id: BANK_SPACE_ID, space_folder_id: folder.id, hide_from_space: true };
  const made = await owner<ConversationSummary>("POST /v1/conversations/group", group);
  expect(made.hidden_from_space).toBe(true);
  await owner(`DELETE ${SPACE}/folders/${folder.id}`);
  expect((await owner.chats()).find(({ id }) => id === made.id)?.hidden_from_space).toBe(false);
});

test("a linked direct chat shows nobody else its messages or its owner's pin, and only some may take it out", async () => {
  const { owner, olga } = await people();
  const { conversation: link } = await owner<{ conversation: ConversationSummary }>(`POST ${SPACE}/chat-links`, {
    conversation_id: CHATS.pavelMarina.id,
  });
  await owner("POST /v1/chat-pins", { space_link_id: link.id, scope_type: "space", scope_id: BANK_SPACE_ID });
  const seenBy = async (person: typeof olga) => (await person.chats()).find(({ id }) => id === link.id);
  expect(await seenBy(owner)).toMatchObject({ open_conversation_id: CHATS.pavelMarina.id, pin_state: [{}] });
  const foreign = await seenBy(olga);
  expect(foreign).toMatchObject({ open_target_user_id: PEOPLE.marina.id, pin_state: [] });
  expect(foreign?.last_message_id).not.toBe(link.last_message_id);
  expect((await olga(`DELETE ${SPACE}/chat-links/${link.id}`)).http).toBe(403);
});

test("a folder opens a private agent to its people, who cannot pass it on", async () => {
  const { owner, ilya } = await people();
  const { virtual_users } = await owner<{ virtual_users: VirtualUser[] }>(
    `GET /v1/virtual-users?space_id=${BANK_SPACE_ID}`,
  );
  const agentId = virtual_users.find(({ virtual_user }) => virtual_user.visibility_mode === "private")?.virtual_user
    .user_id;
  const write = () => ilya<ConversationSummary>("POST /v1/conversations/dm", { peer_user_id: agentId });
  expect((await write()).http).toBe(403);
  const body = { title: "Риски", visibility: "strict_members", member_ids: [PEOPLE.ilya.id] };
  const { folder } = await owner<SpaceFolder>(`POST ${SPACE}/folders`, body);
  await owner(`POST ${SPACE}/folders/${folder.id}/agent-links`, { virtual_user_id: agentId });
  const chat = await write();
  expect([chat.http, (await ilya(`POST ${SPACE}/chat-links`, { conversation_id: chat.id })).http]).toEqual([200, 403]);
});
