import { useState } from "react";
import { tellOfEnd } from "../../calls/state/conferences/tellOfEnd.ts";
import { conferences } from "../../calls/state/conferenceState.ts";
import { repeats } from "../schedule/recurrenceRules.ts";
import {
  apiCancelConferenceOccurrence,
  apiResendConferenceInvitation,
} from "../../core/endpoints/conferencePlanning.ts";
import { apiGetConference } from "../../core/endpoints/conferences.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { EnvelopeGlyph, PencilGlyph, RefreshGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceInvitation } from "../../records/conferencePlan.ts";
import { personName } from "../../records/user.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { formatLongDateTime } from "../list/sessionTexts.ts";
import { ConferencePlannerForm } from "../planner/ConferencePlannerForm.tsx";
import { type CancelScope, CancelQuestion } from "./CancelQuestion.tsx";
import { InvitationRow } from "./InvitationRow.tsx";
import { useInvitations } from "./useInvitations.ts";
import "../meetingParts.css";
import "./invitations.css";

interface ConferenceInvitationsPanelProps {
  conference: Conference;
  onUpdated: (conference: Conference) => void;
}

/** Who is invited to a planned meeting, and everything that its organiser can change about it. */
export function ConferenceInvitationsPanel({ conference, onUpdated }: ConferenceInvitationsPanelProps) {
  const app = useApp();
  const capabilities = useSlice(conferences, (state) => state.planningCapabilities);
  const { invitations, loading, error, busy, reload, change } = useInvitations(conference);
  const [isEditing, setEditing] = useState(false);
  const [isCancelling, setCancelling] = useState(false);
  const { id, planning, status } = conference;
  const revision = planning?.revision ?? 0;
  const openEditor = () => setEditing(true);

  const resend = (invitation: ConferenceInvitation) =>
    change((token) => apiResendConferenceInvitation(token, id, invitation.id, revision));

  /** Somebody else has changed the plan: what was typed here gives way to what holds now. */
  const readAnew = (forgetTyped: () => void) =>
    change(async (token) => {
      const fresh = await apiGetConference(token, id);
      forgetTyped();
      onUpdated(fresh.conference);
      setEditing(false);
    });

  const cancel = (scope: CancelScope) =>
    change(async (token) => {
      const cancelled = scope === "occurrence" ? planning?.next_occurrence : undefined;
      const schedule =
        planning?.schedule_version === 1 ? { cancelScope: scope, occurrenceId: cancelled?.id } : undefined;
      const reply = await apiCancelConferenceOccurrence(token, id, revision, schedule);
      setCancelling(false);
      onUpdated(reply.conference);
      if (reply.conference.status === "cancelled") return tellOfEnd(app, reply.conference);
      if (!cancelled) return;
      const when = formatLongDateTime(cancelled.planned_start_at);
      app.do.status.setNotice(
        `Встреча «${cancelled.title}» ${when} отменена. Остальные встречи серии остаются в силе.`,
      );
    });

  if (isEditing) {
    return (
      <div className="plannerPlace">
        {error && <Banner variant="danger">{error}</Banner>}
        <ConferencePlannerForm
          setup={{
            capabilities,
            spaces: [],
            chats: [],
            edited: nextMeetingOf(conference),
            invitations,
          }}
          organizer={personName(conference.creator) || "Организатор"}
          onSaved={(saved) => {
            setEditing(false);
            onUpdated(saved);
          }}
          onCancel={() => setEditing(false)}
          onReload={readAnew}
        />
      </div>
    );
  }

  if (!planning) {
    if (status !== "planned" || conference.can_manage_settings !== true) return null;
    return (
      <section className="card meetingCard" aria-label="Настройки встречи">
        <h3>Настройки встречи</h3>
        <div className="buttonRow">
          <Button size="small" icon={PencilGlyph} onClick={openEditor}>
            Изменить встречу
          </Button>
        </div>
      </section>
    );
  }

  const isPlanned = status === "planned";
  const mayChange =
    capabilities.enabled && status !== "cancelled" && (isPlanned || planning.can_manage_series === true);
  return (
    <section className="card meetingCard" aria-label="Приглашения на встречу">
      <h3 className="invitationsHead">
        <EnvelopeGlyph size="small" />
        Приглашения
        <IconButton
          icon={RefreshGlyph}
          size="small"
          label="Обновить приглашения"
          disabled={busy}
          onClick={() => reload()}
        />
      </h3>
      <p>Доставка приглашений. Участие в звонке показывается отдельно.</p>
      {error && <Banner variant="danger">{error}</Banner>}
      {loading && !error && <p role="status">Загружаем…</p>}
      {invitations?.length === 0 && (
        <p>{planning.in_chat ? "Приглашены участники чата." : "Участники пока не приглашены."}</p>
      )}
      {invitations && invitations.length > 0 && (
        <ul className="invitationList">
          {invitations.map((invitation) => (
            <InvitationRow
              key={invitation.id}
              invitation={invitation}
              busy={busy}
              onResend={capabilities.email_enabled ? () => resend(invitation) : undefined}
            />
          ))}
        </ul>
      )}
      {invitations?.some(({ email }) => email) && <p>«Отправлено» — письмо принято почтовым сервером.</p>}
      {mayChange &&
        (isCancelling ? (
          <CancelQuestion planning={planning} busy={busy} onKeep={() => setCancelling(false)} onCancel={cancel} />
        ) : (
          <div className="buttonRow">
            <Button size="small" icon={PencilGlyph} disabled={busy || loading || !invitations} onClick={openEditor}>
              {repeats(planning.recurrence) ? "Настройки серии" : "Изменить встречу и участников"}
            </Button>
            {/* What is held now is ended, not cancelled. */}
            {(isPlanned || planning.next_occurrence) && (
              <Button size="small" variant="danger" disabled={busy} onClick={() => setCancelling(true)}>
                Отменить встречу
              </Button>
            )}
          </div>
        ))}
    </section>
  );
}

/** A series is changed from its next meeting on. */
function nextMeetingOf(conference: Conference): Conference {
  const next = conference.planning?.next_occurrence;
  if (!next) return conference;
  const { title, description, planned_start_at } = next;
  return { ...conference, title, description, planned_start_at };
}
