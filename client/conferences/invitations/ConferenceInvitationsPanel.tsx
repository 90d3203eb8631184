import { useEffect, useEffectEvent, useState } from "react";
import { conferences } from "../../calls/state/conferences/conferenceState.ts";
import { keepPlanChanges } from "../../calls/state/conferences/keepPlanChanges.ts";
import { repeats } from "../../calls/state/conferences/recurrenceRules.ts";
import { tellOfEnd } from "../../calls/state/conferences/tellOfEnd.ts";
import {
  apiCancelConferenceOccurrence,
  apiResendConferenceInvitation,
} from "../../core/endpoints/conferencePlanning.ts";
import { apiGetConference } from "../../core/endpoints/conferences.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { EnvelopeGlyph, PencilGlyph, RefreshGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceInvitation, ConferencePlanning } from "../../records/conferencePlan.ts";
import { personName } from "../../records/user.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { formatLongDateTime } from "../list/sessionTexts.ts";
import { ConferencePlannerForm } from "../planner/ConferencePlannerForm.tsx";
import { type CancelScope, CancelQuestion } from "./CancelQuestion.tsx";
import { InvitationRow } from "./InvitationRow.tsx";
import { useInvitations } from "./useInvitations.ts";
import { usePlanEditor } from "./usePlanEditor.ts";
import "../meetingParts.css";
import "./invitations.css";

interface ConferenceInvitationsPanelProps {
  conference: Conference;
  onUpdated: (conference: Conference) => void;
}

/** As they were when the editor opened: news must not change the revision that a save names. */
interface Editing {
  conference: Conference;
  invitations: readonly ConferenceInvitation[];
}

/** Who is invited to a planned meeting, and everything that its organiser can change about it. */
export function ConferenceInvitationsPanel({ conference, onUpdated }: ConferenceInvitationsPanelProps) {
  const app = useApp();
  const capabilities = useSlice(conferences, (state) => state.planningCapabilities);
  const { invitations, loading, error, busy, reload, run } = useInvitations(conference);
  const editor = usePlanEditor(conference.id);
  const [editing, setEditing] = useState<Editing | null>(null);
  /** As it was when the question came: if a colleague is quicker, the answer must not cancel the meeting after it. */
  const [asked, setAsked] = useState<ConferencePlanning | null>(null);
  const { id, planning, status } = conference;
  const revision = planning?.revision ?? 0;
  const openEditor = () => editor.type({ isOpen: true });
  // A meeting that ends leaves the open form alone, but nothing leads back to it.
  const keepChanges = useEffectEvent(() => {
    const kept = status === "finished" && !conference.reusable && keepPlanChanges(app, conference);
    if (kept) tellOfEnd(app, conference, `. ${kept}`);
  });
  useEffect(() => () => keepChanges(), []);
  // Also for whoever comes back to an open editor, as soon as the plan is here.
  if (editor.typed.isOpen && !editing && !loading && (invitations || !planning)) {
    setEditing({ conference: nextMeetingOf(conference), invitations: invitations ?? [] });
  }
  // A save closes it for whoever has left and come back meanwhile, too.
  if (!editor.typed.isOpen && editing) setEditing(null);

  const resend = (invitation: ConferenceInvitation) =>
    void run((token) => apiResendConferenceInvitation(token, id, invitation.id, revision));

  /** Somebody else has changed the plan: what was typed here gives way to what holds now, in an editor that opens anew. */
  const readAnew = (forgetTyped: () => void) =>
    void run(async (token) => {
      const fresh = await apiGetConference(token, id);
      // The editor waits for the invitations, which may be others by now.
      reload();
      forgetTyped();
      onUpdated(fresh.conference);
      setEditing(null);
    });

  const cancel = (plan: ConferencePlanning, scope: CancelScope) =>
    void run(async (token) => {
      const cancelled = scope === "occurrence" ? plan.next_occurrence : undefined;
      const schedule = plan.schedule_version === 1 ? { cancelScope: scope, occurrenceId: cancelled?.id } : undefined;
      const reply = await apiCancelConferenceOccurrence(token, id, plan.revision, schedule).catch((error: unknown) => {
        if (hasErrorStatus(error, 409)) setAsked(null);
        throw error;
      });
      setAsked(null);
      onUpdated(reply.conference);
      // The end of the whole plan is told by its record.
      if (!cancelled || reply.conference.status === "cancelled") return;
      const when = formatLongDateTime(cancelled.planned_start_at);
      app.do.status.setNotice(
        `Встреча «${cancelled.title}» ${when} отменена. Остальные встречи серии остаются в силе.`,
      );
    });

  if (editing) {
    return (
      <div className="plannerPlace">
        {error && <Banner variant="danger">{error}</Banner>}
        <ConferencePlannerForm
          key={JSON.stringify(editing.conference)}
          setup={{
            capabilities,
            spaces: [],
            chats: [],
            edited: editing.conference,
            invitations: editing.invitations,
          }}
          organizer={personName(conference.creator) || "Организатор"}
          onSaved={(saved) => {
            editor.forget();
            onUpdated(saved);
          }}
          onCancel={editor.forget}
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
        <p>{planning.in_chat ? "Участникам чата поступит вызов." : "Участники пока не приглашены."}</p>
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
        (asked ? (
          <CancelQuestion
            planning={asked}
            busy={busy}
            onKeep={() => setAsked(null)}
            onCancel={(scope) => cancel(asked, scope)}
          />
        ) : (
          <div className="buttonRow">
            <Button size="small" icon={PencilGlyph} disabled={busy || loading || !invitations} onClick={openEditor}>
              {repeats(planning.recurrence) ? "Настройки серии" : "Изменить встречу и участников"}
            </Button>
            {/* What is held now is ended, not cancelled. */}
            {(isPlanned || planning.next_occurrence) && (
              <Button size="small" variant="danger" disabled={busy} onClick={() => setAsked(planning)}>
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
