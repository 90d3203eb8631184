import { useState } from "react";
import { CHANNELS_ENABLED } from "../../../core/config/buildSettings.ts";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import {
  ChannelGlyph,
  KeyGlyph,
  MoreGlyph,
  PhoneGlyph,
  TrashGlyph,
  VideoCameraGlyph,
} from "../../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../../look/overlays/Menu.tsx";
import { useApp } from "../../../runtime/context.ts";
import { hasConference } from "../../menu/ChatFacts.ts";
import { useAddedChatItems } from "../../menu/addedItems.ts";
import type { GroupExit } from "../groupActions.ts";
import type { GroupFacts } from "./GroupFacts.ts";

/** What is asked in a dialog before it is done. */
export type GroupQuestion = GroupExit | "convert";

interface GroupMenuProps {
  group: GroupFacts;
  onAsk: (question: GroupQuestion) => void;
  onTransfer: () => void;
}

export function GroupMenu({ group: { chat, rights, busy }, onAsk, onTransfer }: GroupMenuProps) {
  const { groupActions, conferenceManagement } = useApp().do;
  const [anchor, setAnchor] = useState<Element | null>(null);
  const isChannel = chat.type === "channel";
  const label = isChannel ? "Действия канала" : "Действия группы";
  const offersConference = hasConference(chat);
  const managesSpaceChat = rights.manageSettings && Boolean(chat.space_id) && !chat.discussion;
  const callsEnabled = chat.calls_enabled !== false;
  const place = { chat, conversationId: chat.id, place: "page" } as const;
  const added = useAddedChatItems()?.filter((items) => items.isOffered(place)) ?? [];
  const isEmpty = !offersConference && !managesSpaceChat && added.length === 0;
  if (isEmpty && !rights.transferOwnership && !rights.deleteForAll) return null;

  return (
    <>
      <IconButton
        icon={MoreGlyph}
        label={label}
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        disabled={busy}
        onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
      />
      {anchor && (
        <Menu anchor={anchor} label={label} align="end" onClose={() => setAnchor(null)}>
          {managesSpaceChat && CHANNELS_ENABLED && !isChannel && !chat.space_link_id && !chat.management_only && (
            <MenuItem icon={ChannelGlyph} onSelect={() => onAsk("convert")}>
              Преобразовать в канал
            </MenuItem>
          )}
          {offersConference && (
            <MenuItem
              icon={VideoCameraGlyph}
              onSelect={() => void conferenceManagement.openChatConferenceSettings(chat.id)}
            >
              Настройки конференции
            </MenuItem>
          )}
          {managesSpaceChat && (
            <MenuItem
              icon={PhoneGlyph}
              role="menuitemcheckbox"
              checked={callsEnabled}
              onSelect={() => void groupActions.setGroupCallsEnabled(!callsEnabled)}
            >
              Показывать кнопку звонка в чате
            </MenuItem>
          )}
          {added.map(({ Items }, index) => (
            <Items key={index} {...place} />
          ))}
          {rights.transferOwnership && (
            <MenuItem icon={KeyGlyph} onSelect={onTransfer}>
              Передать владение
            </MenuItem>
          )}
          {rights.deleteForAll && (
            <MenuItem icon={TrashGlyph} danger onSelect={() => onAsk("delete_for_all")}>
              {isChannel ? "Удалить канал для всех" : "Удалить группу для всех"}
            </MenuItem>
          )}
        </Menu>
      )}
    </>
  );
}
