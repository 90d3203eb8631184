import { Avatar } from "../../core/avatars/Avatar.tsx";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { Button } from "../../look/controls/Button.tsx";
import { EnvelopeGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import type { ConferenceInvitation } from "../../records/conferencePlan.ts";
import { useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";

interface InvitationRowProps {
  invitation: ConferenceInvitation;
  busy: boolean;
  /** Absent while no letters can be sent. */
  onResend?: () => void;
}

const STATUS_TEXTS = { active: "Приглашён", revoked: "Доступ отозван", removed: "Приглашение отменено" };

export function InvitationRow({ invitation, busy, onResend }: InvitationRowProps) {
  const token = useSlice(sessionState, ({ session }) => session?.accessToken);
  const { email, display_name, avatar_url, status, delivery_status } = invitation;
  const name = email || display_name || "Участник";
  return (
    <li className="attendee">
      {email ? (
        <span className="listRowIcon">
          <EnvelopeGlyph size="small" />
        </span>
      ) : (
        <Avatar kind="dm" title={name} src={mediaUrl(avatar_url, token)} />
      )}
      <span className="listRowText">
        <strong>{name}</strong>
        <small>{STATUS_TEXTS[status] ?? STATUS_TEXTS.active}</small>
      </span>
      {email && status === "active" && <DeliveryMark status={delivery_status} />}
      {email && status === "active" && delivery_status === "failed" && onResend && (
        <Button size="small" disabled={busy} onClick={onResend}>
          Повторить
        </Button>
      )}
    </li>
  );
}

function DeliveryMark({ status }: { status: ConferenceInvitation["delivery_status"] }) {
  if (status === "queued") return <Chip variant="warning">В очереди</Chip>;
  if (status === "failed") return <Chip variant="danger">Не удалось отправить</Chip>;
  return <Chip variant="accent">Отправлено</Chip>;
}
