import { useEffect, useRef, useState } from "react";
import { planningErrorText } from "../../calls/state/conferences/planningTexts.ts";
import { beginEntry, type Entry } from "../../calls/state/interruption.ts";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { type DetailsPanel, navigation } from "../../frame/navigation/navigationState.ts";
import type { Conference } from "../../records/conference.ts";
import type { FoundUser } from "../../records/search.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { looksLikeEmail, parseEmailList } from "./inviteeRules.ts";
import { initialPlanFields, type PlanFields, readPlan } from "./planFields.ts";
import type { PlannerSetup } from "./PlannerSetup.ts";
import { type PlanSave, preparePlanSave, sendPlanSave } from "./planSave.ts";

const DEFAULT_MAX_INVITEES = 100;

interface HeldPlan {
  fields: PlanFields;
  unconfirmed: PlanSave | null;
  idempotencyKey: string;
}

/** By the page on which it was typed. A session that ends by itself takes the view away, and the page stays open. */
const heldPlans = new WeakMap<DetailsPanel, HeldPlan>();

export type Planner = ReturnType<typeof usePlanner>;

/**
 * The state of the form. A save that got no answer may have been carried out, so the fields stay as they were sent, and
 * only that same request can be sent again.
 */
export function usePlanner(setup: PlannerSetup, onSaved: (conference: Conference, entry: Entry) => void) {
  const app = useApp();
  const page = useSlice(navigation, ({ detailsPanel }) =>
    detailsPanel?.type === "conference-planner" && !setup.edited ? detailsPanel : null,
  );
  const [held] = useState(() => page && heldPlans.get(page));
  const [fields, setFields] = useState(() => held?.fields ?? initialPlanFields(setup));
  const [inviteeText, setInviteeText] = useState("");
  const [inviteeError, setInviteeError] = useState("");
  const [error, setError] = useState("");
  const [busy, setBusy] = useState(false);
  const [unconfirmed, setUnconfirmed] = useState(held?.unconfirmed ?? null);
  const inviteeField = useRef<HTMLInputElement>(null);
  const idempotencyKey = useRef(held?.idempotencyKey ?? "");
  const isShown = useRef(true);
  useEffect(() => {
    if (page) heldPlans.set(page, { fields, unconfirmed, idempotencyKey: idempotencyKey.current });
  });
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);

  const reading = readPlan(fields, setup);
  const { capabilities } = reading.offers;
  const maxInvitees = capabilities.max_invitees ?? DEFAULT_MAX_INVITEES;
  const change = (part: Partial<PlanFields>) => setFields((now) => ({ ...now, ...part }));
  /** A plan without a key of its own would be made a second time. */
  const isStuck = unconfirmed !== null && !unconfirmed.hasPlan && !setup.edited;

  function typeInvitee(text: string) {
    setInviteeText(text);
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
      return refuse(`Можно пригласить до ${maxInvitees} участников.`);
    }
    change({ emails });
    typeInvitee("");
    return emails;
  }

  function toggleInvitee(user: FoundUser) {
    const others = fields.users.filter(({ user_id }) => user_id !== user.user_id);
    change({ users: others.length < fields.users.length ? others : [...others, user] });
    typeInvitee("");
    inviteeField.current?.focus();
  }

  async function submitConferencePlan(): Promise<void> {
    const login = currentLogin(app);
    if (busy || isStuck || !login || (!reading.startsNow && !reading.offers.schedule)) return;
    let save = unconfirmed;
    if (!save) {
      const emails = reading.invites ? commitInviteeInput() : [];
      if (!emails) return;
      idempotencyKey.current ||= secureUuid();
      const prepared = preparePlanSave(fields, setup, reading, emails, idempotencyKey.current);
      if (typeof prepared === "string") return setError(prepared);
      save = prepared;
    }
    setBusy(true);
    setError("");
    const entry = beginEntry(app);
    try {
      const { conference } = await sendPlanSave(login.accessToken, save);
      // A meeting that has begun has its organiser in it, wherever they are by now.
      if (login.isCurrent() && (isShown.current || !setup.edited)) onSaved(conference, entry);
    } catch (failure) {
      const status = failure instanceof ApiRequestError ? failure.status : 0;
      const isRefused = status > 0 && status < 500;
      setUnconfirmed(isRefused ? null : save);
      setError(isRefused || save.hasPlan ? planningErrorText(failure) : lostAnswerText(save));
      // After a conflict the same create may still find what it has made.
      if (isRefused && status !== 409) idempotencyKey.current = "";
    }
    setBusy(false);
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
