import { announceGroupDetails } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { channelSettingsOf } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation } from "../../organisation.ts";
import { managedGroup, managedGroupRecord } from "../spaces/spaceRecords.ts";
import { tellOutsideManagers } from "../spaces/spaceRules.ts";
import { groupSeat, requireManager } from "./groupRules.ts";

export function channels(messenger: Messenger): void {
  const { organisation } = messenger;

  /** The managers of its space need not be in a channel. */
  function managedConversation(request: SignedRequest): Conversation {
    const group = managedGroup(organisation, request.param("id"), request.user)?.group;
    if (group?.type === "channel") return group;
    const seat = groupSeat(organisation, request);
    requireManager(seat);
    return seat.conversation;
  }

  function channelRoute(pattern: string, change: (conversation: Conversation, body: RequestBody) => void): void {
    messenger.route(pattern, (request) => {
      const conversation = managedConversation(request);
      change(conversation, request.body);
      announceGroupDetails(messenger, conversation);
      tellOutsideManagers(messenger, conversation);
      const managed = managedGroupRecord(organisation, conversation.id, request.user);
      return {
        conversation: managed?.conversation ?? conversationRecord(organisation, groupSeat(organisation, request)),
      };
    });
  }

  channelRoute("PATCH /v1/conversations/:id/channel", (conversation, body) => {
    if (conversation.type !== "channel") throw new Refusal(404, "channel_not_found", "Канал не найден.");
    const held = channelSettingsOf(conversation);
    if (body.number("revision") !== held.revision) {
      const advice = "Настройки уже изменил другой администратор. Проверьте их и сохраните снова.";
      throw new Refusal(409, "channel_revision_conflict", advice);
    }
    const authorMode = body.has("author_mode") ? body.text("author_mode") : held.authorMode;
    if (authorMode !== "channel" && authorMode !== "sender") {
      throw new Refusal(400, "invalid_author_mode", "Автором может быть канал или отправитель.");
    }
    const commentsEnabled = body.has("comments_enabled") ? body.flag("comments_enabled") : held.commentsEnabled;
    conversation.channel = { ...held, revision: held.revision + 1, commentsEnabled, authorMode };
  });

  channelRoute("POST /v1/conversations/:id/channel/convert", (conversation) => {
    // A repeat after a lost answer finds its work done.
    if (conversation.channel?.convertedFromGroup) return;
    if (conversation.type !== "group" || !conversation.spaceId) {
      throw new Refusal(400, "conversion_unavailable", "В канал можно преобразовать только группу пространства.");
    }
    conversation.type = "channel";
    conversation.callsEnabled = false;
    conversation.channel = { revision: 1, commentsEnabled: true, authorMode: "sender", convertedFromGroup: true };
  });
}
