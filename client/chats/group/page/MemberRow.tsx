import { useState } from "react";
import { userAvatarSrc } from "../../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../../conversations/display/userFacts.ts";
import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { MoreGlyph, ShieldGlyph, TrashGlyph } from "../../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../../look/overlays/Menu.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import type { GroupMember } from "../../../records/conversation.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentUserId } from "../../../session/login.ts";
import { rightsOverMember } from "../groupRights.ts";
import type { GroupFacts } from "./GroupFacts.ts";
import { memberName } from "./memberOrder.ts";

const RANKS = { owner: "Владелец", admin: "Администратор", member: "" };

export function MemberRow({ group: { chat, busy }, member }: { group: GroupFacts; member: GroupMember }) {
  const app = useApp();
  const { groupActions, returns } = app.do;
  const [anchor, setAnchor] = useState<Element | null>(null);
  const { user_id: id, role = "member" } = member;
  const name = memberName(member);
  const isOwn = id === currentUserId(app);
  const can = rightsOverMember(chat, member, currentUserId(app));
  const menuLabel = `Действия участника ${name}`;
  const rank = RANKS[role];
  const caption = isOwn
    ? ["Вы", rank].filter(Boolean).join(" · ")
    : rank || (member.is_external ? "Внешний" : member.phone_hint || "Участник группы");

  return (
    <>
      <ListRow
        className="memberRow"
        start={<MemberAvatar member={member} />}
        title={name}
        subtitle={rank ? <b>{caption}</b> : caption}
        onClick={
          isOwn ? undefined : () => busy || void returns.openDirectChatFromHere(id, { reopenGroupDetails: true })
        }
      />
      {(can.changeRole || can.remove) && (
        <IconButton
          className="memberMenuButton"
          icon={MoreGlyph}
          label={menuLabel}
          aria-haspopup="menu"
          aria-expanded={anchor !== null}
          disabled={busy}
          onClick={(event) => setAnchor(anchor ? null : event.currentTarget)}
        />
      )}
      {anchor && (can.changeRole || can.remove) && (
        <Menu anchor={anchor} label={menuLabel} align="end" onClose={() => setAnchor(null)}>
          {can.changeRole && (
            <MenuItem
              icon={ShieldGlyph}
              onSelect={() => void groupActions.setGroupMemberRole(id, role === "admin" ? "member" : "admin")}
            >
              {role === "admin" ? "Снять админа" : "Назначить админом"}
            </MenuItem>
          )}
          {can.remove && (
            <MenuItem icon={TrashGlyph} danger onSelect={() => void groupActions.removeGroupMember(id)}>
              Удалить
            </MenuItem>
          )}
        </Menu>
      )}
    </>
  );
}

export function MemberAvatar({ member }: { member: GroupMember }) {
  return <Avatar kind="dm" title={memberName(member)} src={userAvatarSrc(member, useUserFacts())} loading="lazy" />;
}
