import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from "react";
import { VirtualRows } from "../../chats/details/VirtualRows.tsx";
import { avatarKindOf, conversationAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { SearchGlyph } from "../../look/icons/glyphs.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import {
  forwardPickerEntries,
  type ForwardPickerEntry,
  forwardTargetKindLabel,
  matchingEntries,
} from "./forwardPickerEntries.ts";
import "./ForwardPickerDialog.css";

export function ForwardPickerDialog({ dialog, onClose }: DialogProps<"forward">) {
  const app = useApp();
  const me = useUserFacts();
  const openId = useSlice(openConversation, (state) => state.activeConversationId);
  // As they were at the opening: a message elsewhere must not move another chat under the pointer.
  const [{ chats, sourceId }] = useState(() => ({
    chats: app.slice(conversationList).get().conversations,
    sourceId: openId,
  }));
  const [search, setSearch] = useState("");
  const all = useMemo(() => forwardPickerEntries(chats, sourceId, me), [chats, sourceId, me]);
  const entries = useMemo(() => matchingEntries(all, search), [all, search]);
  const body = useRef<HTMLDivElement>(null);

  useEffect(() => {
    if (openId !== sourceId) onClose();
  }, [openId, sourceId, onClose]);

  function choose({ chat }: ForwardPickerEntry) {
    onClose();
    void app.do.forwarding.stageForwardMessages(dialog.messages, chat.id);
  }

  /** The arrows walk from the search field through the rows; Enter in the field takes the best match. */
  function onKeyDown(event: KeyboardEvent) {
    const stops = [...(body.current?.querySelectorAll<HTMLElement>("input, .listRow") ?? [])];
    const at = stops.findIndex((stop) => stop === event.target);
    if (event.key === "ArrowDown" || event.key === "ArrowUp") stops[at + (event.key === "ArrowUp" ? -1 : 1)]?.focus();
    else if (event.key === "Enter" && at === 0 && search.trim() && entries[0]) choose(entries[0]);
    // A search field would take it for emptying itself.
    else if (event.key === "Escape") onClose();
    else return;
    event.preventDefault();
  }

  return (
    <Dialog
      className="forwardDialog"
      title="Переслать сообщения"
      label="Выбор чата для пересылки"
      onClose={onClose}
      footer={
        <Button variant="quiet" onClick={onClose}>
          Отмена
        </Button>
      }
    >
      <div ref={body} className="forwardChoice" role="presentation" onKeyDown={onKeyDown}>
        <SearchField
          label="Поиск чата, пользователя или пространства"
          placeholder="Поиск чата или пространства"
          value={search}
          onChange={setSearch}
        />
        {entries.length === 0 ? (
          <EmptyState role="status" icon={SearchGlyph} title="Ничего не найдено" />
        ) : (
          // Another search starts at the top again.
          <div key={search} className="forwardTargets scrolls">
            <VirtualRows label="Чаты" items={entries} keyOf={({ chat }) => chat.id}>
              {(entry) => <TargetRow entry={entry} onChoose={choose} />}
            </VirtualRows>
          </div>
        )}
      </div>
    </Dialog>
  );
}

function TargetRow({ entry, onChoose }: { entry: ForwardPickerEntry; onChoose(entry: ForwardPickerEntry): void }) {
  const { chat, name, space } = entry;
  const me = useUserFacts();
  const label = space ? `${name}, пространство ${space.title}` : name;
  return (
    <div className="forwardTarget" title={label}>
      <ListRow
        aria-label={label}
        start={<Avatar title={name} kind={avatarKindOf(chat, me)} src={conversationAvatarSrc(chat, me)} />}
        title={
          <>
            {name} {space && <Avatar title={space.title} kind="space" src={space.avatarSrc} />}
          </>
        }
        subtitle={forwardTargetKindLabel(chat, me) + (space ? ` · ${space.title}` : "")}
        onClick={() => onChoose(entry)}
      />
    </div>
  );
}
