import { useMemo } from "react";
import { useIsCallShownFull, useIsThreadBesideCall } from "../calls/state/shownSession.ts";
import { usePeerPresence } from "../chats/list/usePeerPresence.ts";
import { assistantStreams, typing } from "../conversations/events/conversationActivity.ts";
import { reactionNotices } from "../conversations/reading/unseenReactions.ts";
import { mergeStreamMessages } from "../conversations/events/streamMessages.ts";
import {
  avatarKindOf,
  conversationAvatarSrc,
  conversationSpaceMeta,
} from "../conversations/display/conversationAvatars.ts";
import {
  canSendInConversation,
  contactDisplayName,
  conversationTitle,
  formatMessageSender,
  headerSubtitle,
} from "../conversations/display/conversationTexts.ts";
import { externalServiceTarget, isExternalServiceChat } from "../conversations/display/serviceChats.ts";
import { useUserFacts, type UserFacts } from "../conversations/display/userFacts.ts";
import { threadInitialHistoryState, openConversation } from "../conversations/history/openConversation.ts";
import { useConversation, useOpenConversation } from "../conversations/list/listViews.ts";
import { mentionState } from "../conversations/mentions/mentionState.ts";
import { contextBackLabel, returnContext } from "../conversations/opening/returnContext.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { Message, ReactionNotification } from "../records/message.ts";
import { useFrontDialog } from "../look/overlays/useFrontDialog.ts";
import { announce } from "../runtime/announce.ts";
import { useApp, useSlice, useSliceShallow } from "../runtime/context.ts";
import { useOwnIdentity } from "../session/useOwnIdentity.ts";
import { layout } from "../frame/layout/layoutState.ts";
import { navigation } from "../frame/navigation/navigationState.ts";
import { realtimeLink } from "../frame/realtime/realtimeLink.ts";
import { useConnectivityIndicator } from "../conversations/connectivity/useConnectivityIndicator.ts";
import type { ThreadHeading, ThreadHistory, ThreadReadState, ThreadSubject } from "./threadInputs.ts";

const NO_NOTIFICATIONS: readonly ReactionNotification[] = [];

export function useMainSubject(): ThreadSubject {
  const chat = useOpenConversation();
  const me = useUserFacts();
  const threadConversationId = useSlice(openConversation, (open) => open.activeConversationId);
  const threadRevision = useSlice(openConversation, (open) => open.openWindow.generation);
  // The chat's record changes with every message, and a new way to name the senders has every row looked at again.
  const naming = chat && [chat.type, conversationTitle(chat, me), isExternalServiceChat(chat, me)].join();
  const senderOf = useMemo(
    () => (message: Message) => formatMessageSender(message, chat, me),
    // oxlint-disable-next-line exhaustive-deps -- `naming` stands for all that it reads of the chat
    [naming, me],
  );
  return useMemo(
    () => ({
      activeConversation: chat,
      threadConversationId,
      threadRevision,
      currentUserId: me.userId,
      assetToken: me.accessToken,
      canDeleteMessagesForEveryone: canDeleteForEveryoneInOpenChat(chat, me),
      composerEnabled: canSendInConversation(chat),
      formatMessageSender: senderOf,
    }),
    [chat, me, threadConversationId, threadRevision, senderOf],
  );
}

export function useMainHistory(): ThreadHistory {
  const loaded = useSliceShallow(openConversation, (open) => ({
    messages: open.openWindow.messages,
    initialScrollTarget: open.scrollTarget,
    initialHistoryState: threadInitialHistoryState(open),
    presentationReady: open.presentationReady,
    cachedHistoryUnconfirmed: open.cachedHistoryUnconfirmed,
    isCatchingUp: open.missedAtEnd,
    loadingMessages: open.loadingMessages,
    showLoadingSkeleton: open.showLoadingSkeleton,
    refreshError: open.refreshError,
    canLoadOlderMessages: open.openWindow.cursor !== null,
    loadingOlderMessages: open.loadingOlderMessages,
    historyLoadError: open.historyLoadError,
    hasNewerHistory: open.hasNewerHistory,
    focusMessageId: open.focusMessageId,
    focusMessageAnchorId: open.focusMessageAnchorId,
    focusMessageRevision: open.focusMessageRevision,
  }));
  const conversationId = useSlice(openConversation, (open) => open.activeConversationId);
  // An answer being written belongs at the end of the chat, which such a window does not reach.
  const streams = useSlice(assistantStreams, (state) =>
    loaded.hasNewerHistory ? undefined : state.aiStreams[conversationId],
  );
  const members = useSlice(mentionState, (state) => (streams ? state.knownMembers : undefined));
  const messages = useMemo(
    () => mergeStreamMessages(streams, loaded.messages, members),
    [streams, loaded.messages, members],
  );
  return useMemo(() => ({ ...loaded, messages }), [loaded, messages]);
}

export function useMainHeading(
  { activeConversation, threadConversationId }: ThreadSubject,
  { messages }: ThreadHistory,
): ThreadHeading {
  const app = useApp();
  const me = useUserFacts();
  const own = useOwnIdentity();
  // A space's link entry names the chat that it opens.
  const entry = useConversation(useSlice(openConversation, (open) => open.activeListEntryId)) ?? activeConversation;
  const peerStatus = usePeerPresence(activeConversation);
  const hasPeer = activeConversation?.type === "dm" && Boolean(activeConversation.peer_user_id);
  const isGroup = activeConversation?.type === "group" || activeConversation?.type === "channel";
  const isDiscussion = Boolean(activeConversation?.discussion);
  const hasGroupPage = isGroup && !isDiscussion && !isExternalServiceChat(activeConversation, me);
  const groupId = hasGroupPage ? activeConversation.id : "";
  const serviceSpaceId = activeConversation && externalServiceTarget(activeConversation, me)?.spaceId;
  const wayBack = useSlice(returnContext, (ways) => contextBackLabel(ways, threadConversationId));
  const memberCount = useSlice(mentionState, (state) => entry?.member_count || state.mentionMemberCount);
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const fromCalls = useSlice(navigation, (state) => state.sidebarFilter === "calls");

  const typistId = useSlice(typing, (state) => state.typingByConversation[threadConversationId]?.userId) ?? "";
  const memberName = useSlice(mentionState, (state) => state.knownMembers.get(typistId)?.display_name);
  const knownName =
    typistId &&
    (messages.findLast(({ sender_id }) => sender_id === typistId)?.sender_label ||
      memberName ||
      entry?.peer_display_name);
  const typingLabel = typistId && `${contactDisplayName(me, typistId, knownName, undefined, "Кто-то")} печатает…`;

  const link = useSlice(realtimeLink, (state) => state.realtimeStatus);
  const historyStatus = useSlice(openConversation, (open) => open.historyStatus);
  const statusLabel = useConnectivityIndicator(link, "idle", historyStatus).threadStatusLabel;

  return useMemo(
    () => ({
      ...(entry
        ? {
            title: conversationTitle(entry, me),
            avatarSrc: conversationAvatarSrc(entry, me),
            avatarKind: avatarKindOf(entry, me),
            spaceMeta: conversationSpaceMeta(entry, me),
          }
        : { title: "Добро пожаловать", avatarSrc: own.photoSrc, avatarTitle: own.displayName }),
      subtitle: headerSubtitle(entry, me, memberCount, peerStatus),
      peerStatus,
      statusLabel,
      typingLabel,
      navigateBackLabel: fromCalls ? "Назад к звонкам" : "Назад к списку чатов",
      onNavigateBack: isPhone ? () => app.do.navigation.showPhonePane("list") : undefined,
      ...(isDiscussion && {
        navigateBackLabel: "Назад к публикации",
        onNavigateBack: () => void app.do.discussions.returnFromDiscussion(),
      }),
      contextBackLabel: wayBack,
      onContextBack: wayBack ? () => void app.do.returns.goBackFromChat() : undefined,
      onHeaderIdentityClick:
        hasPeer || groupId || serviceSpaceId
          ? () => {
              if (serviceSpaceId) announce(app, "serviceProfileWanted", { spaceId: serviceSpaceId });
              else if (groupId) void app.do.groups.openGroupDetails(groupId);
              else app.do.contactPage.openPeerContactPanel();
            }
          : undefined,
    }),
    [
      app,
      entry,
      me,
      own,
      memberCount,
      peerStatus,
      hasPeer,
      groupId,
      serviceSpaceId,
      isDiscussion,
      wayBack,
      statusLabel,
      typingLabel,
      fromCalls,
      isPhone,
    ],
  );
}

export function useMainReadState({
  activeConversation: chat,
  threadConversationId: id,
}: ThreadSubject): ThreadReadState {
  const unseen = useSlice(reactionNotices, (state) => state.unseenReactions[id]);
  const animations = useSlice(reactionNotices, (state) => state.reactionAnimations[id]);
  const manualUnreadVersion = useSlice(openConversation, (open) => open.manualUnreadVersion);
  const isBackground = useSlice(layout, (state) => state.isBackground);
  const isBehindDialog = useFrontDialog() !== undefined;
  const isBesideCall = useIsThreadBesideCall();
  const isBehindCall = useIsCallShownFull() && !isBesideCall;
  return useMemo(
    () => ({
      unreadCount: chat?.unread_count ?? 0,
      oldestUnreadMessageId: chat?.oldest_unread_message_id ?? "",
      unreadMentionsCount: chat?.unread_mentions_count ?? 0,
      oldestUnreadMentionMessageId: chat?.oldest_unread_mention_message_id ?? "",
      manualUnreadVersion,
      unseenReactionNotifications: unseen ?? NO_NOTIFICATIONS,
      reactionAnimationNotifications: animations ?? NO_NOTIFICATIONS,
      foregroundActive: !isBackground && !isBehindDialog && !isBehindCall,
    }),
    [chat, manualUnreadVersion, unseen, animations, isBackground, isBehindDialog, isBehindCall],
  );
}

function canDeleteForEveryoneInOpenChat(chat: ConversationSummary | undefined, me: UserFacts): boolean {
  if (chat?.type !== "group") return false;
  const ownsSpace = me.spaces.some((space) => space.id === chat.space_id && space.owner_user_id === me.userId);
  return ownsSpace || chat.role === "owner" || chat.role === "admin";
}
