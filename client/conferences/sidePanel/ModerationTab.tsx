import { useState } from "react";
import { statusLine } from "../../frame/status/statusLine.ts";
import { conferenceJoinUrl } from "../../core/links/appLinks.ts";
import { Button } from "../../look/controls/Button.tsx";
import { LockGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import type { Conference } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import "../meetingParts.css";

export function ModerationTab({ conference }: { conference: Conference }) {
  if (conference.can_manage_admission !== true) {
    return (
      <EmptyState
        icon={LockGlyph}
        title="Модерация недоступна"
        text="Этот раздел видит только организатор конференции."
      />
    );
  }
  return (
    <div className="conferenceSideBody conferenceModeration scrolls">
      <AccessCard conference={conference} />
      <LinkCard linkToken={conference.join_link_token ?? ""} />
      {conference.status !== "finished" && conference.can_end_call !== false && (
        <EndCard conferenceId={conference.id} />
      )}
    </div>
  );
}

function AccessCard({ conference }: { conference: Conference }) {
  const app = useApp();
  const [isChanging, setChanging] = useState(false);
  const isGuarded = conference.join_policy === "approval_required";
  const waiting = conference.pending_join_requests?.length ?? 0;
  // Any participant may open the door to somebody, but not to everybody.
  const canChange = conference.can_manage_settings !== false;

  async function toggle() {
    setChanging(true);
    await app.do.conferenceManagement.toggleConferenceJoinPolicy(conference.id);
    setChanging(false);
  }

  return (
    <Card className="meetingCard" aria-label="Доступ в конференцию">
      <h3>Доступ в конференцию</h3>
      <p>
        {isGuarded
          ? "Внешние участники попадают в лист ожидания. Подтвердить вход может любой участник конференции во вкладке «Участники»."
          : "Сейчас внешние участники могут входить без ручного подтверждения."}
      </p>
      <Chip variant={isGuarded ? "accent" : "warning"}>{isGuarded ? "Подтверждение включено" : "Вход открыт"}</Chip>
      <div>
        <strong>
          {isGuarded ? "Каждый внешний участник ждёт вашего допуска" : "Гости могут присоединяться сразу по ссылке"}
        </strong>
        {(canChange || isGuarded || waiting > 0) && <p>{requestsLine(waiting, isGuarded)}</p>}
      </div>
      {canChange && (
        <Button busy={isChanging} onClick={() => void toggle()}>
          {isGuarded ? "Открыть вход для всех" : "Включить подтверждение"}
        </Button>
      )}
    </Card>
  );
}

function requestsLine(waiting: number, isGuarded: boolean): string {
  if (waiting > 0) {
    return `Сейчас ожидают подтверждения: ${waiting}. Они показаны сверху во вкладке «Участники».`;
  }
  return isGuarded
    ? "Запросы на вход появятся сверху во вкладке «Участники»."
    : "Если нужно, вы можете снова включить ручное подтверждение.";
}

function LinkCard({ linkToken }: { linkToken: string }) {
  const app = useApp();
  const link = conferenceJoinUrl(linkToken);
  return (
    <Card className="meetingCard" aria-label="Ссылка на конференцию">
      <h3>Ссылка на конференцию</h3>
      <p>Эту ссылку можно отправить участникам напрямую. Она откроет карточку конференции и вход в звонок.</p>
      {link ? (
        <>
          <a className="conferenceLink" href={link} target="_blank" rel="noreferrer" title={link}>
            {link}
          </a>
          <div className="conferenceLinkActions">
            <Button onClick={() => void app.do.conferenceManagement.copyConferenceLink(linkToken)}>
              Скопировать ссылку
            </Button>
            <a className="button button-quiet" href={link} target="_blank" rel="noreferrer">
              Открыть ссылку
            </a>
          </div>
        </>
      ) : (
        <div>
          <strong>Ссылка пока недоступна</strong>
          <p>Она появится здесь сразу после создания конференции и генерации join token.</p>
        </div>
      )}
    </Card>
  );
}

function EndCard({ conferenceId }: { conferenceId: string }) {
  const app = useApp();
  const isBusy = useSlice(statusLine, (line) => line.busy);
  return (
    <Card className="meetingCard" aria-label="Завершение конференции">
      <h3>Завершение конференции</h3>
      <p>Остановит текущую конференцию для всех участников. Чат при этом сохранится в пространстве.</p>
      <Button variant="danger" disabled={isBusy} onClick={() => void app.do.conferences.endConference(conferenceId)}>
        Завершить конференцию
      </Button>
    </Card>
  );
}
