import { useCallback, useEffect } from "react";
import { useStore } from "zustand";
import { SharedFileIcon } from "../../content/files/SharedFileIcon.tsx";
import { DocumentGlyph, ImageGlyph, LinkGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp } from "../../runtime/context.ts";
import { VirtualRows } from "../details/VirtualRows.tsx";
import type { SharedContentItem, SharedTab } from "./collectSharedContent.ts";
import { openSharedItem } from "./openSharedItem.ts";
import { SharedContentLoadMore } from "./SharedContentLoadMore.tsx";
import { useSharedContent } from "./SharedContentProvider.tsx";
import { hasMoreOf, tabCount } from "./sharedContentState.ts";
import { SharedMediaGallery } from "./SharedMediaGallery.tsx";
import "./SharedContentPanel.css";

const EMPTY = {
  media: { icon: ImageGlyph, title: "Пока без медиа" },
  files: { icon: DocumentGlyph, title: "Пока без файлов" },
  links: { icon: LinkGlyph, title: "Пока без ссылок" },
};

export function SharedContentCount({ tab }: { tab: SharedTab }) {
  return useStore(useSharedContent().store, (state) => tabCount(state, tab));
}

/** Loads its tab for as long as it is shown. */
export function SharedContentPanel({ tab, emptyText }: { tab: SharedTab; emptyText: string }) {
  const app = useApp();
  const { store, selectTab, loadMore } = useSharedContent();
  const state = useStore(store);
  useEffect(() => {
    selectTab(tab);
    return () => selectTab(null);
  }, [selectTab, tab]);
  const open = useCallback(
    (item: SharedContentItem) => openSharedItem(app, item, store.getState().items.media),
    [app, store],
  );

  const items: readonly SharedContentItem[] = state.items[tab];
  const error = state.historyError || state.countsError;
  const hasMore = hasMoreOf(state, tab);
  const isStarting = hasMore && state.wanted?.tab !== tab;
  const loading = !error && (isStarting || !state.counts || state.readingHistory);
  const paging = { hasMore, loading, onLoadMore: loadMore };

  return (
    <>
      {items.length === 0 && !loading && !error && <EmptyState {...EMPTY[tab]} text={emptyText} />}
      {items.length > 0 &&
        (tab === "media" ? (
          <SharedMediaGallery items={state.items.media} onOpen={open} {...paging} />
        ) : (
          <VirtualRows key={tab} label={tab === "files" ? "Файлы" : "Ссылки"} items={items} keyOf={({ id }) => id}>
            {(item) => <SharedContentRow item={item} onOpen={() => open(item)} />}
          </VirtualRows>
        ))}
      <SharedContentLoadMore error={error} {...paging} />
    </>
  );
}

function SharedContentRow({ item: { kind, title, subtitle }, onOpen }: { item: SharedContentItem; onOpen(): void }) {
  return (
    <ListRow
      className={kind === "link" ? "sharedLinkRow" : undefined}
      icon={kind === "link" ? LinkGlyph : undefined}
      start={<SharedFileIcon filename={title} />}
      title={<span title={title}>{title}</span>}
      subtitle={<span title={subtitle}>{subtitle}</span>}
      onClick={onOpen}
    />
  );
}
