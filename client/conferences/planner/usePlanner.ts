import { useRef, useState } from "react";
import { planningErrorText } from "../../calls/state/conferences/planningTexts.ts";
import { beginEntry, type Entry, mayInterrupt } from "../../calls/state/interruption.ts";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import { countOf } from "../../look/plural.ts";
import type { Conference } from "../../records/conference.ts";
import type { FoundUser } from "../../records/search.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { looksLikeEmail, parseEmailList } from "./inviteeRules.ts";
import { initialPlanFields, type PlanFields, readPlan } from "./planFields.ts";
import type { PlannerSetup } from "./PlannerSetup.ts";
import { type PlanSave, preparePlanSave, sendPlanSave } from "./planSave.ts";

const DEFAULT_MAX_INVITEES = 100;

interface TypedPlan extends PlanFields {
  readonly inviteeText: string;
}

export type Planner = ReturnType<typeof usePlanner>;

/**
 * The state of the form. A save that got no answer may have been carried out, so the fields stay as they were sent, and
 * only that same request can be sent again.
 */
export function usePlanner(setup: PlannerSetup, onSaved: (conference: Conference, entry: Entry) => void) {
  const app = useApp();
  const [initial] = useState(() => initialPlanFields(setup));
  const name = setup.edited?.id ?? setup.chat?.id ?? "";
  const { typed, type, forget, unsavedMark } = useTyped<TypedPlan>(`plan:${name}`, "password");
  const { inviteeText = "", ...fields } = { ...initial, ...typed };
  const { saving: busy, run } = useFormRequest("Не удалось сохранить встречу");
  const [error, setError] = useState("");
  const [inviteeError, setInviteeError] = useState("");
  const [unconfirmed, setUnconfirmed] = useState<PlanSave | null>(null);
  const idempotencyKey = useRef("");
  const inviteeField = useRef<HTMLInputElement>(null);

  const reading = readPlan(fields, setup);
  const { capabilities } = reading.offers;
  const maxInvitees = capabilities.max_invitees ?? DEFAULT_MAX_INVITEES;
  /** A plan without a key of its own would be made a second time. */
  const isStuck = unconfirmed !== null && !unconfirmed.hasPlan && !setup.edited;

  function change(part: Partial<TypedPlan>) {
    // All fields, since the plan is for the day, the place and the revision that were shown beside it.
    type({ ...fields, ...part });
    setError("");
  }

  function typeInvitee(text: string) {
    change({ inviteeText: text });
    setInviteeError("");
  }

  /** Takes typed addresses over into the list, and gives that list unless something is wrong with them. */
  function commitInviteeInput(): readonly string[] | undefined {
    if (!inviteeText.trim()) return fields.emails;
    const refuse = (text: string) => {
      setInviteeError(text);
      inviteeField.current?.focus();
      return undefined;
    };
    if (!looksLikeEmail(inviteeText)) return refuse("Выберите пользователя из результатов поиска или введите email.");
    if (!capabilities.email_enabled) return refuse(missingEmailText(capabilities.email_unavailable_reason));
    const { valid, invalid } = parseEmailList(inviteeText);
    if (invalid.length > 0) return refuse(`Проверьте адреса: ${invalid.join(", ")}`);
    const emails = [...new Set([...fields.emails, ...valid])];
    if (emails.length + fields.users.length > maxInvitees) {
      return refuse(`Можно пригласить до ${countOf(maxInvitees, ["участника", "участников", "участников"])}.`);
    }
    change({ emails, inviteeText: "" });
    return emails;
  }

  function toggleInvitee(user: FoundUser) {
    const others = fields.users.filter(({ user_id }) => user_id !== user.user_id);
    change({ users: others.length < fields.users.length ? others : [...others, user], inviteeText: "" });
    setInviteeError("");
    inviteeField.current?.focus();
  }

  async function submitConferencePlan(): Promise<void> {
    const login = currentLogin(app);
    if (busy || isStuck || !login || (!reading.startsNow && !reading.offers.schedule)) return;
    setError("");
    let save = unconfirmed;
    if (!save) {
      const emails = reading.invites ? commitInviteeInput() : [];
      if (!emails) return;
      idempotencyKey.current ||= secureUuid();
      const prepared = preparePlanSave(fields, setup, reading, emails, idempotencyKey.current);
      if (typeof prepared === "string") return setError(prepared);
      save = prepared;
    }
    if (reading.startsNow && !(await mayInterrupt(app))) return;
    const sent = save;
    const entry = beginEntry(app);
    await run(async () => {
      const { conference } = await sendPlanSave(login.accessToken, sent).catch((failure: unknown) => {
        takeFailure(failure, sent);
        throw failure;
      });
      setUnconfirmed(null);
      forget();
      // Wherever its organiser is by now: a meeting that has begun has them in it.
      if (login.isCurrent()) onSaved(conference, entry);
    });
  }

  function takeFailure(failure: unknown, save: PlanSave) {
    const status = failure instanceof ApiRequestError ? failure.status : 0;
    const isRefused = status > 0 && status < 500;
    setUnconfirmed(isRefused ? null : save);
    setError(isRefused || save.hasPlan ? planningErrorText(failure) : lostAnswerText(save));
    // After a conflict the same create may still find what it has made.
    if (isRefused && status !== 409) idempotencyKey.current = "";
  }

  return {
    setup,
    fields,
    change,
    reading,
    maxInvitees,
    missingEmailText: missingEmailText(capabilities.email_unavailable_reason),
    inviteeField,
    inviteeText,
    inviteeError,
    typeInvitee,
    commitInviteeInput,
    toggleInvitee,
    submitConferencePlan,
    forget,
    unsavedMark: setup.edited && unsavedMark,
    error,
    busy,
    isUnconfirmed: unconfirmed !== null,
    isStuck,
    /** While a plan may have been saved, leaving the form would lose the way to confirm it. */
    canLeave: !busy && !unconfirmed?.hasPlan,
  };
}

function missingEmailText(reason: string | undefined): string {
  return reason === "not_configured"
    ? "Отправка приглашений по email ещё не настроена. Обратитесь к администратору."
    : "Приглашения по email сейчас недоступны.";
}

function lostAnswerText({ kind }: PlanSave): string {
  return kind === "edit"
    ? "Не удалось подтвердить изменения. Повторите сохранение или обновите данные встречи."
    : "Не удалось подтвердить создание. Проверьте список конференций перед повторной попыткой.";
}
