import { useState } from "react";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { contactDisplayName } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import type { ExternalIdentity } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import type { FoundUser } from "../../records/search.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";
import { findDirectChat } from "./contactPageHandlers.ts";

export interface ContactIdentity {
  readonly contactLabel: string;
  /** The name that the person has chosen. */
  readonly serverLabel: string;
  readonly phoneHint: string;
  readonly avatarSrc: string | undefined;
  readonly externalProvider: string | undefined;
  readonly bridgeIdentities: readonly ExternalIdentity[];
  /** Writes from another channel and has no account here. */
  readonly isExternal: boolean;
  readonly isAgent: boolean;
  /** Empty while there is no direct chat. */
  readonly directChatId: string;
}

/** The way back to a person's page may start in a group where they have not said a word. */
const viewedUser = defineResource("viewedUser", "account", () => ({
  message: undefined as Message | undefined,
  person: undefined as FoundUser | undefined,
}));

/**
 * Who a person is, from a search by their number, the direct chat with them, what they wrote in the open chat, or the
 * place that leads to their page.
 */
export function useContactIdentity(userId: string, given?: FoundUser): ContactIdentity {
  const app = useApp();
  const me = useUserFacts();
  // Searched once: an incoming message must not cost a pass over the list.
  const [{ message, person, ...found }] = useState(() => ({
    chat: findDirectChat(app, userId),
    message: messageOf(app, userId),
    person: personOf(app, userId, given),
  }));
  const chat = useConversation(found.chat?.id ?? "") ?? found.chat;
  const match = useSlice(contactDiscovery, ({ contactsResult }) =>
    contactsResult?.matched_users?.find(({ user_id }) => user_id === userId),
  );

  const serverLabel =
    match?.display_name || chat?.peer_display_name || message?.sender_label || person?.display_name || "";
  const shownPhone = (match?.phone_hint || chat?.peer_phone_hint || "").trim();
  const phoneHint = shownPhone === "***" ? "" : shownPhone;
  const externalProvider = chat?.external_provider || message?.sender_external_provider;
  const bridgeIdentities = chat?.external_identities ?? [];
  const hasOtherChannel = Boolean(externalProvider) || bridgeIdentities.length > 0;
  return {
    contactLabel: contactDisplayName(me, userId, serverLabel, phoneHint, userId),
    serverLabel,
    phoneHint,
    avatarSrc: userAvatarSrc(
      { avatar_url: match?.avatar_url || chat?.avatar_url || message?.sender_avatar_url || person?.avatar_url },
      me,
    ),
    externalProvider,
    bridgeIdentities,
    isExternal: Boolean(chat?.peer_is_external) || (hasOtherChannel && !phoneHint),
    isAgent: Boolean(chat?.peer_is_virtual ?? message?.sender_is_virtual),
    directChatId: chat?.id ?? "",
  };
}

function messageOf(app: AppRuntime, userId: string): Message | undefined {
  const viewed = app.resource(viewedUser);
  const isTheirs = (message?: Message) => message?.sender_id === userId;
  const { messages } = app.slice(openConversation).get().openWindow;
  return (viewed.message = [viewed.message, ...messages].findLast(isTheirs));
}

function personOf(app: AppRuntime, userId: string, given: FoundUser | undefined): FoundUser | undefined {
  const viewed = app.resource(viewedUser);
  return (viewed.person = [given, viewed.person].find((person) => person?.user_id === userId));
}
