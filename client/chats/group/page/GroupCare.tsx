import { useMemo } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { CloseGlyph, SignOutGlyph } from "../../../look/icons/glyphs.ts";
import { Card } from "../../../look/surfaces/Card.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import { useApp } from "../../../runtime/context.ts";
import { VirtualRows } from "../../details/VirtualRows.tsx";
import type { GroupFacts } from "./GroupFacts.ts";
import { MemberAvatar } from "./MemberRow.tsx";
import { memberName, membersByName } from "./memberOrder.ts";

interface GroupCareProps {
  group: GroupFacts;
  transferring: boolean;
  onTransferEnd: () => void;
  onLeave: () => void;
}

/** Leaving the group, and handing it over. */
export function GroupCare({ group, transferring, onTransferEnd, onLeave }: GroupCareProps) {
  const isChannel = group.chat.type === "channel";
  if (!group.rights.leave && !transferring) return null;
  return (
    <Card className="placeCare">
      <header>
        <h3>{transferring ? "Передать владение" : `Управление ${isChannel ? "каналом" : "группой"}`}</h3>
        {group.rights.leave && (
          <Button variant="quiet" icon={SignOutGlyph} disabled={group.busy} onClick={onLeave}>
            {isChannel ? "Покинуть канал" : "Покинуть группу"}
          </Button>
        )}
        {transferring && <IconButton icon={CloseGlyph} label="Не передавать" autoFocus onClick={onTransferEnd} />}
      </header>
      {transferring && <Heirs group={group} onChosen={onTransferEnd} />}
    </Card>
  );
}

function Heirs({ group: { chat, members, busy }, onChosen }: { group: GroupFacts; onChosen: () => void }) {
  const { groupActions } = useApp().do;
  const heirs = useMemo(() => membersByName(members.filter((member) => member.can_receive_ownership)), [members]);
  if (heirs.length === 0) return <p className="detailsNote">Передать некому: сначала добавьте участников.</p>;
  return (
    <VirtualRows
      label={chat.type === "channel" ? "Новый владелец канала" : "Новый владелец группы"}
      items={heirs}
      keyOf={({ user_id }) => user_id}
    >
      {(member) => (
        <ListRow
          start={<MemberAvatar member={member} />}
          title={memberName(member)}
          subtitle={member.phone_hint}
          end="Назначить владельцем"
          disabled={busy}
          onClick={() => {
            onChosen();
            void groupActions.transferGroupOwnership(member.user_id);
          }}
        />
      )}
    </VirtualRows>
  );
}
