import { useMediaAddress } from "../../content/media/useMediaAddress.ts";
import { eventRunRecipientQrPath } from "../../core/endpoints/eventRuns.ts";
import { Button } from "../../look/controls/Button.tsx";
import { CheckGlyph } from "../../look/icons/glyphs.ts";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import type { EventRecipient } from "../../records/eventRun.ts";
import { useSlice } from "../../runtime/context.ts";
import { Face } from "../../session/contacts/Face.tsx";
import { sessionState } from "../../session/sessionState.ts";
import { isUnresolvedOrganizerRecipient, recipientName, recipientStatusLine } from "./eventRunRules.ts";
import { ActionButton, type DeskProps } from "./OrganiserSection.tsx";

interface RecipientProps extends DeskProps {
  recipient: EventRecipient;
}

export function RecipientRow({ desk, state, recipient }: RecipientProps) {
  const { id, attended } = recipient;
  const name = recipientName(recipient, recipient.provider_user_id);
  const isUnresolved = isUnresolvedOrganizerRecipient(recipient);
  const showsQr = state.qrRecipientId === id;
  return (
    <li className="organiserRecipient" data-unresolved={isUnresolved || undefined}>
      <Face userId={recipient.provider_user_id} name={name} />
      <div>
        <strong>{name}</strong>
        <p>{recipientStatusLine(recipient)}</p>
      </div>
      <div className="organiserActions" role="group" aria-label={name}>
        <ActionButton
          state={state}
          variant="quiet"
          aria-expanded={showsQr}
          onClick={() => desk.store.setState({ qrRecipientId: showsQr ? "" : id })}
        >
          QR
        </ActionButton>
        {isUnresolved && (
          <ActionButton state={state} variant="quiet" onClick={() => void desk.assignToMe(recipient)}>
            Ко мне
          </ActionButton>
        )}
        {state.run?.status === "draft" && (
          <ActionButton state={state} variant="quiet" onClick={() => void desk.removeRecipient(recipient)}>
            Удалить
          </ActionButton>
        )}
        <ActionButton
          state={state}
          action={`recipient:${id}`}
          busyLabel="..."
          className="organiserAttendance"
          icon={attended ? CheckGlyph : undefined}
          aria-pressed={Boolean(attended)}
          onClick={() => void desk.toggleAttendance(recipient)}
        >
          {attended ? "Был" : "Отметить"}
        </ActionButton>
      </div>
      {showsQr && <RecipientQr desk={desk} state={state} recipient={recipient} />}
    </li>
  );
}

function RecipientQr({ desk, state: { run }, recipient }: RecipientProps) {
  const token = useSlice(sessionState, ({ session }) => session?.accessToken ?? "");
  const picture = useMediaAddress(run ? eventRunRecipientQrPath(run.id, recipient.id) : undefined, token);
  return (
    <div className="organiserQr">
      {picture.failed ? (
        <RetryBanner onRetry={picture.retry}>Не удалось загрузить QR-код.</RetryBanner>
      ) : (
        // The server makes the code with the picture, so only then is there a code to read.
        <img src={picture.src} alt="QR-код участника" onLoad={() => void desk.follow()} onError={picture.onError} />
      )}
      <div>
        <strong>{recipientName(recipient)}</strong>
        {recipient.attendance_code ? <code>{recipient.attendance_code}</code> : <p>Код будет создан при открытии QR</p>}
        <Button size="small" onClick={() => desk.store.setState({ qrRecipientId: "" })}>
          Закрыть
        </Button>
      </div>
    </div>
  );
}
