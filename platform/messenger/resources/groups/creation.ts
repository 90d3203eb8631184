import { preferencesOf } from "../../accounts/ownProfile.ts";
import { userById } from "../../accounts/users.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { addConversation, requireRight, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { canFindAgent } from "../agents/storedAgent.ts";
import { tellSpace } from "../spaces/spaceRules.ts";
import { tellOutsideManagers } from "../spaces/spaceRules.ts";
import { titleOf } from "./groupRules.ts";
import { visibleFolder } from "../spaceFolders/storedFolders.ts";

export function groupCreation(messenger: Messenger): void {
  const { organisation } = messenger;

  function create(type: "group" | "channel", { user, body }: SignedRequest) {
    const spaceId = body.text("space_id") || undefined;
    const space = organisation.spaces.get(spaceId ?? "");
    const isPublic = body.text("space_group_visibility") === "public";
    if (spaceId) requireRight(Boolean(space?.roles.has(user.id)));
    else if (type === "channel" || isPublic) {
      throw new Refusal(400, "space_required", "Каналы и публичные группы создаются в пространстве. Выберите его.");
    }
    const title = titleOf(body);
    const folderId = body.text("space_folder_id");
    const folder = space && folderId ? visibleFolder(space, folderId, user) : undefined;
    const userOf = (id: string) => userById(organisation, id);
    const members =
      space && isPublic
        ? [...space.roles.keys()].map(userOf).filter(({ isVirtual }) => !isVirtual)
        : body.texts("member_ids").map(userOf);

    requireRight(members.every((member) => canFindAgent(organisation, user, member)));
    const conversation = addConversation(organisation, { type, title, spaceId }, [user, ...members]);
    conversation.isPublic = isPublic;
    if (space && folder) {
      conversation.hiddenFromSpace = body.flag("hide_from_space");
      folder.conversationIds.push(conversation.id);
      tellSpace(messenger, space, "space.folders.updated");
    }
    if (type === "channel") {
      conversation.channel = {
        revision: 1,
        commentsEnabled: !body.has("comments_enabled") || body.flag("comments_enabled"),
        authorMode: body.text("author_mode") === "sender" ? "sender" : "channel",
      };
    }
    for (const member of conversation.members.values()) {
      member.muted =
        isPublic && member.user !== user && preferencesOf(messenger, member.user).mute_new_public_space_groups;
    }
    for (const seat of audience(messenger, conversation)) tellConversation(messenger, seat, "conversation.created");
    tellOutsideManagers(messenger, conversation);
    messenger.happenings.emit("joined", conversation, members);
    return conversationRecord(organisation, seatIn(organisation, conversation.id, user.id));
  }

  messenger.route("POST /v1/conversations/group", (request) => create("group", request));
  messenger.route("POST /v1/conversations/channel", (request) => create("channel", request));
}
