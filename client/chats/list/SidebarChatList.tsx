import { useMemo, useState, useTransition } from "react";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { useVisibleConversations } from "../../conversations/list/listViews.ts";
import { currentPinScope } from "../../conversations/list/sidebarFilterRules.ts";
import { Button } from "../../look/controls/Button.tsx";
import { AlertGlyph } from "../../look/icons/glyphs.ts";
import type { Point } from "../../look/overlays/placement.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Skeleton } from "../../look/status/Skeleton.tsx";
import { useApp, useSlice, useSliceShallow } from "../../runtime/context.ts";
import { lazyView } from "../../frame/layout/lazyView.tsx";
import { layout } from "../../frame/layout/layoutState.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { ChatMenu } from "../menu/ChatMenuButton.tsx";
import { ConversationList } from "./ConversationList.tsx";
import type { RowActions } from "./ConversationRow.tsx";
import "./SidebarChatList.css";

const NoChats = lazyView(async () => (await import("./NoChats.tsx")).NoChats, null);

const SKELETON_TITLE_WIDTHS = ["52%", "38%", "60%", "44%", "56%", "34%", "48%", "58%"];

/** The chats of the sidebar's filter, scope and search text. */
export function SidebarChatList() {
  const app = useApp();
  const selection = useSliceShallow(navigation, (place) => ({
    filter: place.sidebarFilter,
    scope: place.sidebarScope,
    query: place.sidebarQuery,
  }));
  const conversations = useVisibleConversations(selection.query);
  const activeId = useSlice(openConversation, (open) => open.activeListEntryId || open.activeConversationId);
  // Events and the saved messages bring single chats: those alone are not the list yet.
  const known = useSlice(conversationList, (list) => list.listLoaded || list.listRestored);
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const me = useUserFacts();
  const pinScope = useMemo(() => currentPinScope(selection.scope), [selection.scope]);
  const [menu, setMenu] = useState<{ id: string; at: Point } | null>(null);
  const menuChat = menu && conversations.find(({ id }) => id === menu.id);
  if (menu && !menuChat) setMenu(null);
  const actions = useMemo<RowActions>(
    () => ({
      onSelectConversation: ({ id, discussion }) =>
        app.do.opening.openChatOrDiscussion({ conversationId: id, discussion }),
      onOpenMenu: (id, at) => setMenu({ id, at }),
      onPrefetchConversation: (id) => app.do.prefetch.schedulePrefetchConversation(id),
      onCancelPrefetchConversation: (id) => app.do.prefetch.cancelPrefetchConversation(id),
    }),
    [app],
  );

  if (!known) return <PendingList />;
  if (conversations.length === 0) return <NoChats selection={selection} />;
  return (
    <>
      <ConversationList
        // Another selection is another list, which starts at its top.
        key={JSON.stringify(selection)}
        conversations={conversations}
        activeConversationId={activeId}
        me={me}
        pinScope={pinScope}
        actions={actions}
        resumesAtOpenChat={isPhone}
        groupServiceResponsibility={me.queueArchives.has(selection.scope?.id ?? "")}
      />
      {menuChat && (
        <ChatMenu key={menu.id} chat={menuChat} place="list" anchor={menu.at} onClose={() => setMenu(null)} />
      )}
    </>
  );
}

function PendingList() {
  const app = useApp();
  const error = useSlice(conversationList, (list) => list.listError);
  const [retrying, startRetry] = useTransition();
  // Past the pause that refreshes keep after a failure. A new failure shows as `listError`.
  const retry = () => app.do.listLoading.fetchConversationList({ fresh: true }).catch(() => {});

  if (!error) return <ChatListSkeleton />;
  return (
    <EmptyState
      className="chatListNotice scrolls"
      role="alert"
      icon={AlertGlyph}
      title="Список чатов недоступен"
      text={error}
    >
      <Button busy={retrying} onClick={() => startRetry(retry)}>
        Повторить
      </Button>
    </EmptyState>
  );
}

function ChatListSkeleton() {
  return (
    <div className="chatListSkeleton" role="status" aria-label="Загружаем чаты">
      {SKELETON_TITLE_WIDTHS.map((width) => (
        <div key={width}>
          <Skeleton round />
          <Skeleton width={width} />
          <Skeleton width="86%" />
        </div>
      ))}
    </div>
  );
}
