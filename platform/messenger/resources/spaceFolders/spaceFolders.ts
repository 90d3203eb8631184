import { randomUUID } from "node:crypto";
import type { SpaceFolder } from "../../../../client/records/folder.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { canManage, listedSeats, requireRight, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredSpace, User } from "../../organisation.ts";
import { addLink, callerLink, linkableAgent, removeLink } from "./chatLinks.ts";
import { isServiceManaged } from "../clientService/storedQueue.ts";
import { callerSpace, isSpaceManager, tellSpace } from "../spaces/spaceRules.ts";
import { linkRecord } from "./linkRecord.ts";
import { managesFolder, seesFolder, seesLink, visibleFolder, type StoredSpaceFolder } from "./storedFolders.ts";

interface Place {
  user: User;
  space: StoredSpace;
  folder: StoredSpaceFolder;
}

const LONGEST_TITLE = 64;
const FOLDER = "/v1/spaces/:id/folders/:folder";
const AGENT_LINKS_CHANGED = "space.folder.agent_link.updated";

/** Any member makes folders and fills those they see. Its maker and those who run the space manage a folder. */
export function spaceFolders(messenger: Messenger): void {
  const { organisation } = messenger;

  function folderRecord({ user, space, folder }: Place): SpaceFolder {
    const { id, title, memberIds, hiddenFor } = folder;
    const manages = managesFolder(space, folder, user.id);
    const links = space.links?.filter((link) => folder.linkIds?.includes(link.id) && seesLink(space, link, user.id));
    return {
      folder: {
        id,
        space_id: space.id,
        title,
        visibility: memberIds ? "strict_members" : "all_space_members",
        hidden_from_all_chats: Boolean(hiddenFor?.has(user.id)),
      },
      member_ids: memberIds?.filter((memberId) => space.roles.has(memberId)) ?? [],
      conversations: [
        ...listedSeats(organisation, user, folder.conversationIds).map((seat) =>
          conversationRecord(organisation, seat),
        ),
        ...(links ?? []).map((link) => linkRecord(organisation, user, { space, link })),
      ],
      capabilities: {
        can_manage_settings: manages,
        can_delete: manages,
        service_managed: isServiceManaged(space, folder),
      },
    };
  }

  function callerPlace(request: SignedRequest): Place {
    const { user, param } = request;
    const space = callerSpace(organisation, request);
    return { user, space, folder: visibleFolder(space, param("folder"), user) };
  }

  function managedPlace(request: SignedRequest): Place {
    const place = callerPlace(request);
    requireRight(manages(place));
    return place;
  }

  function changed(place: Place, eventType = "space.folders.updated"): SpaceFolder {
    tellSpace(messenger, place.space, eventType);
    return folderRecord(place);
  }

  function setHidden(conversation: Conversation, hidden: boolean) {
    if (Boolean(conversation.hiddenFromSpace) === hidden) return;
    conversation.hiddenFromSpace = hidden;
    for (const seat of audience(messenger, conversation)) tellConversation(messenger, seat);
  }

  /** A chat that has left its last folder returns to the space's own list. */
  function takeOutChat({ space, folder }: Place, chatId: string) {
    folder.conversationIds = folder.conversationIds.filter((id) => id !== chatId);
    const conversation = organisation.conversations.get(chatId);
    const isElsewhere = space.folders.some(({ conversationIds }) => conversationIds.includes(chatId));
    if (conversation?.spaceId === space.id && !isElsewhere) setHidden(conversation, false);
  }

  /** A link that only folders showed ends with the last of them. */
  function takeOutLink({ space, folder }: Place, linkId: string) {
    folder.linkIds = folder.linkIds?.filter((id) => id !== linkId);
    const link = space.links?.find(({ id }) => id === linkId);
    if (link?.hiddenFromSpace && !space.folders.some(({ linkIds }) => linkIds?.includes(linkId))) {
      removeLink(space, link);
    }
  }

  messenger.route("GET /v1/spaces/:id/folders", (request) => {
    const { user, query } = request;
    const space = callerSpace(organisation, request);
    const places = space.folders.map((folder) => ({ user, space, folder }));
    const isListed = query.get("scope") === "manageable" ? manages : ({ folder }: Place) => seesFolder(folder, user.id);
    return { folders: places.filter(isListed).map(folderRecord) };
  });

  messenger.route("POST /v1/spaces/:id/folders", (request) => {
    const { user, body } = request;
    const space = callerSpace(organisation, request);
    const clientRequestId = body.text("client_request_id");
    const made = space.folders.find((held) => held.creatorId === user.id && held.clientRequestId === clientRequestId);
    if (clientRequestId && made) return folderRecord({ user, space, folder: made });
    const settings = settingsOf(request, space);
    const folder = { id: randomUUID(), creatorId: user.id, clientRequestId, conversationIds: [], ...settings };
    space.folders.push(folder);
    return changed({ user, space, folder });
  });

  messenger.route(`PATCH ${FOLDER}`, (request) => {
    const place = managedPlace(request);
    Object.assign(place.folder, settingsOf(request, place.space, place.folder));
    return changed(place);
  });

  messenger.route(`DELETE ${FOLDER}`, (request) => {
    const place = managedPlace(request);
    const { space, folder } = place;
    for (const chatId of folder.conversationIds) takeOutChat(place, chatId);
    for (const linkId of folder.linkIds ?? []) takeOutLink(place, linkId);
    space.folders = space.folders.filter((other) => other !== folder);
    tellSpace(messenger, space, "space.folders.updated");
  });

  messenger.route(`PATCH ${FOLDER}/user-settings`, (request) => {
    const place = callerPlace(request);
    const { user, space, folder } = place;
    folder.hiddenFor ??= new Set();
    if (request.body.flag("hidden_from_all_chats")) folder.hiddenFor.add(user.id);
    else folder.hiddenFor.delete(user.id);
    tellSpace(messenger, space, "space.folders.updated", {}, [user.id]);
    return folderRecord(place);
  });

  // Hiding takes a chat out of everybody's list, so it is for those who answer for the chat or for the space.
  messenger.route(`POST ${FOLDER}/items`, (request) => {
    const place = callerPlace(request);
    const { user, space, folder } = place;
    const hides = request.body.flag("hide_from_space");
    if (request.body.text("space_link_id")) {
      const link = callerLink(space, request.body.text("space_link_id"), user);
      // One that few can see may stand for a private agent: only these pass it on.
      if (hides || link.hiddenFromSpace) requireRight(link.addedById === user.id || isSpaceManager(space, user.id));
      link.hiddenFromSpace ||= hides;
      folder.linkIds = withId(folder.linkIds, link.id);
      return changed(place);
    }
    const seat = seatIn(organisation, request.body.text("conversation_id"), user.id);
    if (seat.conversation.spaceId !== space.id) {
      throw new Refusal(400, "conversation_not_in_space", "Сначала добавьте этот чат в пространство.");
    }
    if (hides) {
      requireRight(canManage(seat) || isSpaceManager(space, user.id));
      setHidden(seat.conversation, true);
    }
    folder.conversationIds = withId(folder.conversationIds, seat.conversation.id);
    return changed(place);
  });

  messenger.route(`DELETE ${FOLDER}/items/:conversation`, (request) => {
    const place = callerPlace(request);
    const chatId = request.param("conversation");
    requireRight(manages(place) || canManage(seatIn(organisation, chatId, place.user.id)));
    takeOutChat(place, chatId);
    return changed(place);
  });

  messenger.route(`DELETE ${FOLDER}/link-items/:link`, (request) => {
    const place = callerPlace(request);
    const link = callerLink(place.space, request.param("link"), place.user);
    requireRight(manages(place) || link.addedById === place.user.id);
    takeOutLink(place, link.id);
    return changed(place);
  });

  messenger.route(`POST ${FOLDER}/agent-links`, (request) => {
    const place = managedPlace(request);
    const { user, space, folder } = place;
    const agent = linkableAgent(organisation, space, request.body.text("virtual_user_id"), user);
    folder.linkIds = withId(folder.linkIds, addLink(space, agent, user).id);
    return changed(place, AGENT_LINKS_CHANGED);
  });

  messenger.route(`DELETE ${FOLDER}/agent-links/:agent`, (request) => {
    const place = managedPlace(request);
    const link = place.space.links?.find(({ targetUserId }) => targetUserId === request.param("agent"));
    if (link) takeOutLink(place, link.id);
    return changed(place, AGENT_LINKS_CHANGED);
  });
}

function manages({ user, space, folder }: Place): boolean {
  return managesFolder(space, folder, user.id);
}

function withId(ids: readonly string[] | undefined, id: string): string[] {
  return [...new Set(ids).add(id)];
}

function settingsOf({ body }: SignedRequest, space: StoredSpace, changing?: StoredSpaceFolder) {
  const title = body.text("title").trim();
  if (!title || [...title].length > LONGEST_TITLE) {
    throw new Refusal(400, "invalid_folder_title", `Введите название не длиннее ${LONGEST_TITLE} символов.`);
  }
  if (space.folders.some((other) => other !== changing && other.title.toLowerCase() === title.toLowerCase())) {
    throw new Refusal(409, "folder_title_taken", "Папка с таким названием уже есть. Выберите другое.");
  }
  const memberIds = body.text("visibility") === "strict_members" ? body.texts("member_ids") : undefined;
  if (memberIds?.some((id) => !space.roles.has(id))) {
    throw new Refusal(422, "not_a_space_member", "В списке есть человек не из этого пространства. Обновите список.");
  }
  return { title, memberIds };
}
