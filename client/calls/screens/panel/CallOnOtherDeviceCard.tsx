import { Avatar } from "../../../core/avatars/Avatar.tsx";
import { absoluteApiUrl } from "../../../core/media/mediaUrl.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { DevicesGlyph } from "../../../look/icons/glyphs.ts";
import type { Call } from "../../../records/call.ts";
import "./CallOnOtherDeviceCard.css";

interface CallOnOtherDeviceCardProps {
  call: Call;
  currentUserId: string;
  onJoin: () => unknown;
  onClose: () => unknown;
}

export function CallOnOtherDeviceCard({ call, currentUserId, onJoin, onClose }: CallOnOtherDeviceCardProps) {
  const joined = call.participants.filter(({ state }) => state === "joined");
  return (
    <div className="fullCall canvas">
      <section className="callElsewhere scrolls" aria-label="Звонок на другом устройстве">
        <span className="callElsewhereMark">
          <DevicesGlyph size={36} />
        </span>
        <h2>Звонок на другом устройстве</h2>
        <p>Вы участвуете с другого устройства. Можно подключиться и здесь.</p>
        <p className="callElsewhereCount" aria-live="polite">
          В звонке: {joined.length}
        </p>
        <ul aria-label="Участники звонка">
          {joined.map(({ user_id, display_name, phone_hint, avatar_url }) => (
            <li key={user_id}>
              <Avatar kind="dm" title={display_name || phone_hint} src={absoluteApiUrl(avatar_url)} />
              {display_name || phone_hint || "Участник"}
              {user_id === currentUserId && " (вы)"}
            </li>
          ))}
        </ul>
        <Button variant="primary" size="large" wide onClick={() => onJoin()}>
          Войти на этом устройстве
        </Button>
        <Button variant="quiet" wide onClick={() => onClose()}>
          Закрыть
        </Button>
      </section>
    </div>
  );
}
