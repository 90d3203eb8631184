import { useRef, useState } from "react";
import { planFormName } from "../../calls/state/conferences/keepPlanChanges.ts";
import { planningErrorText } from "../../calls/state/conferences/planningTexts.ts";
import { beginEntry, type Entry } from "../../calls/state/interruption.ts";
import { apiSetConferencePassword } from "../../core/endpoints/conferences.ts";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { keptForms, useOldTyped } from "../../frame/forms/oldTyped.ts";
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
  /** The same for every try with these fields, so that no second conference is made. */
  readonly idempotencyKey: string;
}

/** `typed` is what stood in the form then. */
type SentPlan = PlanSave & { readonly typed: Partial<TypedPlan> | undefined };

interface PlanSending {
  readonly unconfirmed: SentPlan | null;
  /** After a conflict a create may still find what it has made, whatever is changed. */
  readonly conflictKey: string;
}

export type Planner = ReturnType<typeof usePlanner>;

/**
 * The state of the form. A save that got no answer may have been carried out, so the fields stay as they were sent, and
 * only that same request can be sent again.
 */
export function usePlanner(setup: PlannerSetup, onSaved: (conference: Conference, entry: Entry) => void) {
  const app = useApp();
  const name = setup.chat ? `chatPlan:${setup.chat.id}` : planFormName(setup.edited?.id);
  const [initial] = useState(() => initialPlanFields(setup));
  const plan = useOldTyped<TypedPlan>(name, {}, "password");
  const { inviteeText = "", idempotencyKey = "", ...fields } = { ...initial, ...plan.typed };
  // A request with a password goes with the view, as the password does.
  const sending = useOldTyped<PlanSending>(
    `page:${name}:sending`,
    {},
    ...(fields.password ? (["unconfirmed"] as const) : []),
  );
  const { unconfirmed = null, conflictKey = "" } = sending.typed;
  const busy = sending.request?.saving === true;
  const error = sending.request?.error ?? "";
  const tell = (text: string) => sending.keepRequest({ saving: false, error: text, code: "" });
  const [inviteeError, setInviteeError] = useState("");
  const inviteeField = useRef<HTMLInputElement>(null);

  const reading = readPlan(fields, setup);
  const { capabilities } = reading.offers;
  const maxInvitees = capabilities.max_invitees ?? DEFAULT_MAX_INVITEES;
  /** A plan without a key of its own would be made a second time. */
  const isStuck = unconfirmed !== null && !unconfirmed.hasPlan && !setup.edited;

  function change(part: Partial<TypedPlan>) {
    const { revision, spaceId, date, time } = fields;
    const { startsNow = fields.startsNow } = part;
    // However late it is saved, it replaces no newer plan of a colleague's, and is for the place and day that were shown.
    const shown = { revision, ...(!setup.edited && spaceId && { spaceId }), ...(!startsNow && { date, time }) };
    // The server answers a known key with what it has made, and would drop the change. A password is only typed again.
    const isOther = !("password" in part);
    plan.type({ ...shown, ...(isOther && { idempotencyKey: "" }), ...part });
    tell("");
  }

  function forget(sent?: Partial<TypedPlan>) {
    plan.forget(sent);
    sending.forget();
  }

  /** The words of a meeting that was cancelled meanwhile have come to this form, and wait for the next one. */
  function forgetSent(sent: SentPlan["typed"]) {
    forget(sent);
    const description = String(app.resource(keptForms).forms.getState()[name]?.typed.description ?? "");
    // They stand below what has been sent by now.
    if (sent?.description && description.startsWith(sent.description)) {
      plan.type({ description: description.slice(sent.description.length).trimStart() });
    }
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
    let save = unconfirmed;
    const key = conflictKey || idempotencyKey || secureUuid();
    tell("");
    if (!save) {
      const emails = reading.invites ? commitInviteeInput() : [];
      if (!emails) return;
      change({ idempotencyKey: key });
      const prepared = preparePlanSave(fields, setup, reading, emails, key);
      if (typeof prepared === "string") return tell(prepared);
      save = { ...prepared, typed: app.resource(keptForms).forms.getState()[name]?.typed };
    }
    sending.dropFailure();
    sending.keepRequest({ saving: true, error: "", code: "" });
    const entry = beginEntry(app);
    try {
      const { conference } = await sendPlanSave(login.accessToken, save);
      // An earlier try may have made it under a password that went with the page.
      if (idempotencyKey && fields.hasPassword && !setup.edited) {
        const access = { passwordRequired: true, password: fields.password };
        await apiSetConferencePassword(login.accessToken, conference.id, access);
      }
      forgetSent(save.typed);
      // Wherever its organiser is by now: a meeting that has begun has them in it, and a plan may be open again.
      if (login.isCurrent()) onSaved(conference, entry);
    } catch (failure) {
      const status = failure instanceof ApiRequestError ? failure.status : 0;
      const isRefused = status > 0 && status < 500;
      if (isRefused) change({ idempotencyKey: "" });
      sending.type({ unconfirmed: isRefused ? null : save, conflictKey: status === 409 ? key : "" });
      sending.tellFailure(failure, "Не удалось сохранить встречу");
      tell(isRefused || save.hasPlan ? planningErrorText(failure) : lostAnswerText(save));
    }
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
    forget: () => forget(),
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
