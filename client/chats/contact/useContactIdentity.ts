import { useState } from "react";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { contactDisplayName } from "../../conversations/display/conversationTexts.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { useConversation } from "../../conversations/list/listViews.ts";
import { useApp } from "../../runtime/context.ts";
import { findDirectChat } from "./contactPageHandlers.ts";

export interface ContactIdentity {
  readonly contactLabel: string;
  readonly avatarSrc: string | undefined;
  readonly externalProvider: string | undefined;
  /** Writes from another channel and has no account here. */
  readonly isExternal: boolean;
  readonly isAgent: boolean;
}

/** Who a person is, from the direct chat with them, else from what they wrote in the open chat. */
export function useContactIdentity(userId: string): ContactIdentity {
  const app = useApp();
  const viewer = useViewer();
  // Searched once: an incoming message must not cost a pass over the list.
  const [found] = useState(() => ({
    chat: findDirectChat(app, userId),
    message: app
      .slice(openConversation)
      .get()
      .openWindow.messages.findLast(({ sender_id }) => sender_id === userId),
  }));
  const chat = useConversation(found.chat?.id ?? "") ?? found.chat;
  const { message } = found;

  const serverLabel = chat?.peer_display_name || message?.sender_label;
  const phoneHint = chat?.peer_phone_hint === "***" ? "" : chat?.peer_phone_hint;
  const externalProvider = chat?.external_provider || message?.sender_external_provider;
  const hasOtherChannel = Boolean(externalProvider || chat?.external_identities?.length);
  return {
    contactLabel: contactDisplayName(viewer, userId, serverLabel, phoneHint, userId),
    avatarSrc: userAvatarSrc({ avatar_url: chat?.avatar_url || message?.sender_avatar_url }, viewer),
    externalProvider,
    isExternal: Boolean(chat?.peer_is_external) || (hasOtherChannel && !phoneHint),
    isAgent: Boolean(chat?.peer_is_virtual ?? message?.sender_is_virtual),
  };
}
