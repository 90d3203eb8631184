import { createContext, use, type Context } from "react";
import { useStore, type StoreApi } from "zustand";
import type { InitialHistoryState, ScrollTarget } from "../conversations/history/openConversation.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { Message, ReactionNotification } from "../records/message.ts";
import type { PeerStatus } from "../records/status.ts";

// The panel holds no conversation data. Whoever mounts it provides these groups, each of which changes at its own
// pace: a typist redraws the header alone.

/** Whose conversation is shown, and to whom. */
export interface ThreadSubject {
  readonly activeConversation: ConversationSummary | undefined;
  readonly threadConversationId: string;
  /** A new revision of the same conversation is a new view: it is positioned afresh. */
  readonly threadRevision: number;
  readonly currentUserId: string;
  readonly assetToken: string;
  readonly canDeleteMessagesForEveryone: boolean;
  readonly composerEnabled: boolean;
  formatMessageSender(message: Message): string;
}

export interface ThreadHeading {
  readonly title: string;
  readonly subtitle: string;
  readonly avatarSrc?: string;
  /** Whose initials stand in for a missing photo, unless it is the title's. */
  readonly avatarTitle?: string;
  readonly avatarKind?: string;
  readonly peerStatus?: PeerStatus;
  readonly spaceMeta?: { readonly title: string; readonly avatarSrc?: string } | null;
  /** Takes the place of the subtitle while the history is behind. */
  readonly statusLabel: string;
  readonly typingLabel: string;
  readonly navigateBackLabel?: string;
  onNavigateBack?(): void;
  /** Back to the chat or the page that this chat was opened from. */
  readonly contextBackLabel?: string;
  onContextBack?(): void;
  /** Makes the avatar and the titles a button. */
  onHeaderIdentityClick?(): void;
}

export interface ThreadHistory {
  /** Oldest first. A message that has not changed must keep its object. */
  readonly messages: readonly Message[];
  readonly initialScrollTarget: ScrollTarget | null;
  readonly initialHistoryState: InitialHistoryState;
  readonly presentationReady: boolean;
  readonly cachedHistoryUnconfirmed: boolean;
  readonly isCatchingUp?: boolean;
  readonly loadingMessages: boolean;
  readonly showLoadingSkeleton: boolean;
  readonly refreshError: string;
  readonly canLoadOlderMessages: boolean;
  readonly loadingOlderMessages: boolean;
  readonly historyLoadError: string;
  readonly hasNewerHistory: boolean;
  readonly focusMessageId: string;
  readonly focusMessageAnchorId: string;
  readonly focusMessageRevision: number;
}

export interface ThreadReadState {
  readonly unreadCount: number;
  readonly oldestUnreadMessageId: string;
  /** Grows each time the user marks this chat unread. */
  readonly manualUnreadVersion: number;
  readonly unreadMentionsCount: number;
  readonly oldestUnreadMentionMessageId: string;
  readonly unseenReactionNotifications: readonly ReactionNotification[];
  readonly reactionAnimationNotifications: readonly ReactionNotification[];
  /** Nothing stands before the thread, and its window is in front: what comes is seen. */
  readonly foregroundActive: boolean;
}

/** One object for the life of the mount. */
export interface ThreadActions {
  onRetryRefresh(): void;
  onLoadOlderMessages(): void;
  onLoadNewerMessages(): void;
  onJumpToBottom(): void;
  onOpenMessageReference(messageId: string): void;
  onFocusMessageHandled(): void;
  /** True when the link was taken, so that the page must not follow it. */
  onOpenMessageLink(link: string): boolean;
  onOpenMentionUser(userId: string, sourceMessageId?: string): void;
  onOpenMessageSender(userId: string, sourceMessageId: string): void;

  onMarkReadUpTo(messageId: string): void;
  onMarkMentionsRead(messageIds: string[]): void;
  onReactionNotificationsVisible(notificationIds: string[]): void;
  onReactionAnimationsPlayed(notificationIds: string[]): void;

  onResendFailedMessage(messageId: string): void;
  onToggleReaction(messageId: string, emoji: string): void;
}

// Stores, not values: when the value of a context changes, React looks through every row below it for readers.
export const ThreadSubjectContext = createContext<StoreApi<ThreadSubject> | null>(null);
export const ThreadHeadingContext = createContext<StoreApi<ThreadHeading> | null>(null);
export const ThreadHistoryContext = createContext<StoreApi<ThreadHistory> | null>(null);
export const ThreadReadStateContext = createContext<StoreApi<ThreadReadState> | null>(null);
export const ThreadActionsContext = createContext<StoreApi<ThreadActions> | null>(null);

export function useThreadInput<Group>(context: Context<StoreApi<Group> | null>): Group {
  const group = use(context);
  if (!group) throw new Error("The thread panel is mounted without its inputs");
  return useStore(group);
}
