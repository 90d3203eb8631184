import { Button } from "../../../../look/controls/Button.tsx";
import { Checkbox } from "../../../../look/controls/Choice.tsx";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { presentUserIds } from "../model/flagRules.ts";

interface InviteMenuProps {
  ticked: readonly string[];
  onTick: (userIds: readonly string[]) => void;
  onDone: () => void;
}

export function InviteMenu({ ticked, onTick, onDone }: InviteMenuProps) {
  const { call, inviteCandidates, onAddParticipants } = useCallPanel().props;
  const present = presentUserIds(call);
  const candidates = inviteCandidates.filter(({ user_id }) => !present.has(user_id));
  // Someone else may have invited a ticked person meanwhile.
  const chosen = candidates.map(({ user_id }) => user_id).filter((id) => ticked.includes(id));
  const isFull = present.size + chosen.length >= (call.max_participants ?? Infinity);

  function invite() {
    onDone();
    onTick([]);
    onAddParticipants(chosen);
  }

  if (candidates.length === 0)
    return (
      <>
        <h3 className="callMenuTitle">Некого добавить</h3>
        <p className="callMenuHint">Все доступные контакты уже в этом звонке или недоступны для приглашения.</p>
      </>
    );
  return (
    <>
      <h3 className="callMenuTitle">Добавить участника</h3>
      <div className="callInviteList scrolls">
        {candidates.map(({ user_id, display_label }) => (
          <Checkbox
            key={user_id}
            label={display_label}
            checked={chosen.includes(user_id)}
            disabled={isFull && !chosen.includes(user_id)}
            onChange={(checked) => onTick(checked ? [...chosen, user_id] : chosen.filter((id) => id !== user_id))}
          />
        ))}
      </div>
      <Button variant="primary" disabled={chosen.length === 0} onClick={invite}>
        Пригласить
      </Button>
    </>
  );
}
