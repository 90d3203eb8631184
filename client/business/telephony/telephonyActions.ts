import { apiGetSpace } from "../../core/endpoints/spaces.ts";
import {
  apiCreateSipAccount,
  apiCreateSipTrunk,
  apiCreateTelephonyBinding,
  apiCreateTelephonyExtension,
  apiDeleteSipAccount,
  apiDeleteSipTrunk,
  apiDeleteTelephonyBinding,
  apiDeleteTelephonyExtension,
  apiGetSpaceTelephony,
  apiUpdateSipAccount,
  apiUpdateSpaceTelephony,
  type SipAccountInput,
  type SipTrunkInput,
  type TelephonyBindingInput,
  type TelephonyExtensionInput,
} from "../../core/endpoints/telephony.ts";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import type { SpaceSnapshot } from "../../records/space.ts";
import type { SipAccount, SpaceTelephony } from "../../records/telephony.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { createOnce, type Creation, type Listed, type Unanswered } from "../../core/requests/createOnce.ts";
import type { SpaceChange } from "../../spaces/spaceActions.ts";
import { loadSpaceTelephonySection } from "../../spaces/spaceLoading.ts";
import { openSpace } from "../../spaces/spaceState.ts";
import {
  accountFormOf,
  accountInput,
  settingsFormOf,
  settingsInput,
  storedAccountInput,
  type AccountForm,
  type SettingsForm,
} from "./formRules.ts";
import { isChanged, withRegistrations } from "./registrationRules.ts";

const DELETIONS = {
  account: ["SIP-аккаунт удалён.", "Не удалось удалить SIP-аккаунт", apiDeleteSipAccount],
  trunk: ["SIP-транк удалён.", "Не удалось удалить SIP-транк", apiDeleteSipTrunk],
  binding: ["Привязка номера удалена.", "Не удалось удалить привязку номера", apiDeleteTelephonyBinding],
  extension: ["Добавочный Velmo удалён.", "Не удалось удалить добавочный Velmo", apiDeleteTelephonyExtension],
} as const;

// Each changes the space whose page is open, and tells whether it was done; a failure is in the error line.
// A save sends a whole record, so it starts from what is stored by then: a colleague may have changed the rest. What
// differs from what was `shown` under one's own edit is shown first.

export function handleSaveTelephonySettings(
  app: AppRuntime,
  shown: SettingsForm,
  touched: Partial<SettingsForm>,
): Promise<boolean> {
  const failed = "Не удалось сохранить настройки телефонии";
  return change(app, "Настройки телефонии сохранены.", failed, async (token, spaceId) => {
    const { settings } = await readTelephony(token, spaceId);
    const stored = settingsFormOf(settings);
    if (!savedMeanwhile(shown, touched, stored)) return null;
    return apiUpdateSpaceTelephony(token, spaceId, settingsInput({ ...stored, ...touched }, settings));
  });
}

export function handleMakeSipAccountDefault(app: AppRuntime, account: SipAccount): Promise<boolean> {
  const failed = "Не удалось обновить основной SIP-аккаунт";
  return changeAccount(app, account, "Основной SIP-аккаунт обновлён.", failed, (stored) => ({
    ...storedAccountInput(stored),
    isDefaultOutbound: true,
  }));
}

export function handleUpdateSipAccount(
  app: AppRuntime,
  account: SipAccount,
  touched: Partial<AccountForm>,
): Promise<boolean> {
  const done = "SIP-аккаунт сохранён. Настройки применяются автоматически.";
  const shown = accountFormOf(account);
  return changeAccount(app, account, done, "Не удалось сохранить SIP-аккаунт", (stored) => {
    const form = accountFormOf(stored);
    return savedMeanwhile(shown, touched, form) && accountInput({ ...form, ...touched }, stored);
  });
}

export function deleteEntry(app: AppRuntime, kind: keyof typeof DELETIONS, id: string): Promise<boolean> {
  const [done, failed, request] = DELETIONS[kind];
  return change(app, done, failed, (token, spaceId) => request(token, spaceId, id));
}

export function handleCreateSipAccount(app: AppRuntime, account: SipAccountInput, unanswered: Unanswered[]) {
  const titleOf = (label = "", login = "") => `${label} ${login}`;
  return add(app, unanswered, {
    done: "SIP-аккаунт добавлен. Настройки применяются автоматически.",
    failed: "Не удалось добавить SIP-аккаунт",
    title: titleOf(account.label, account.sipUsername),
    listed: ({ sip_accounts = [] }) =>
      sip_accounts.map((one) => ({ id: one.id, title: titleOf(one.label, one.sip_username) })),
    create: (token, spaceId) => apiCreateSipAccount(token, spaceId, account),
    // The form may have been changed since the request that made it.
    adopt: (token, spaceId, id) => apiUpdateSipAccount(token, spaceId, id, account),
  });
}

export function handleCreateSipTrunk(app: AppRuntime, trunk: SipTrunkInput, unanswered: Unanswered[]) {
  return add(app, unanswered, {
    done: "SIP-транк добавлен.",
    failed: "Не удалось добавить SIP-транк",
    title: `${trunk.title} ${trunk.sipDomain}`,
    listed: ({ sip_trunks = [] }) =>
      sip_trunks.map(({ id, title, sip_domain }) => ({ id, title: `${title} ${sip_domain}` })),
    create: (token, spaceId) => apiCreateSipTrunk(token, spaceId, trunk),
  });
}

export function handleCreateNumberBinding(app: AppRuntime, binding: TelephonyBindingInput, unanswered: Unanswered[]) {
  return add(app, unanswered, {
    done: "Привязка номера сохранена.",
    failed: "Не удалось сохранить привязку номера",
    title: routeTitle(binding.didOrExtension, binding.userId, binding.sipAccountId ?? binding.sipTrunkId),
    listed: ({ bindings = [] }) =>
      bindings.map(({ id, did_or_extension, user_id, sip_account_id, sip_trunk_id }) => ({
        id,
        title: routeTitle(did_or_extension, user_id, sip_account_id || sip_trunk_id),
      })),
    create: (token, spaceId) => apiCreateTelephonyBinding(token, spaceId, binding),
  });
}

export function handleCreateInternalExtension(
  app: AppRuntime,
  input: TelephonyExtensionInput,
  unanswered: Unanswered[],
) {
  return add(app, unanswered, {
    done: "Добавочный Velmo сохранён.",
    failed: "Не удалось сохранить добавочный Velmo",
    title: routeTitle(input.extension, input.userId, input.sipAccountId ?? input.sipTrunkId),
    listed: ({ velmo_extensions = [] }) =>
      velmo_extensions.map(({ id, extension, user_id, sip_account_id, sip_trunk_id }) => ({
        id,
        title: routeTitle(extension, user_id, sip_account_id || sip_trunk_id),
      })),
    create: (token, spaceId) => apiCreateTelephonyExtension(token, spaceId, input),
  });
}

/** Reads how the accounts are registered now, and everything anew once a colleague has changed it. Rejects on failure. */
export async function refreshSipRegistrationStatus(app: AppRuntime, spaceId: string, signal: AbortSignal) {
  const login = currentLogin(app);
  if (!login) return;
  const { telephony = {} } = await apiGetSpaceTelephony(login.accessToken, spaceId, signal);
  if (signal.aborted || !login.isCurrent()) return;
  const { spaceSnapshot: held } = app.slice(openSpace).get();
  if (held?.space.id !== spaceId || !held.telephony) return;
  if (isChanged(held.telephony, telephony)) return loadSpaceTelephonySection(app, spaceId, signal);
  app.slice(openSpace).set({
    spaceSnapshot: { ...held, telephony: withRegistrations(held.telephony, telephony) },
  });
}

interface Addition extends Pick<Creation<unknown>, "title"> {
  readonly done: string;
  readonly failed: string;
  /** The entries of its kind, under titles that tell them apart. */
  listed(telephony: SpaceTelephony): Listed[];
  readonly create: SpaceChange;
  /** Without it, only an entry with the very same title is taken for the one that is wanted. */
  adopt?(token: string, spaceId: string, id: string): ReturnType<SpaceChange>;
}

/** One whose answer was lost is looked for before it is made again. */
function add(app: AppRuntime, unanswered: Unanswered[], addition: Addition): Promise<boolean> {
  const { done, failed, title, listed, create, adopt } = addition;
  const before = listed(app.slice(openSpace).get().spaceSnapshot?.telephony ?? {});
  return change(app, done, failed, (token, spaceId) =>
    createOnce(unanswered, {
      title,
      before,
      create: () => create(token, spaceId),
      list: async () => listed(await readTelephony(token, spaceId)).filter((found) => adopt || found.title === title),
      adopt: ({ id }) => (adopt ? adopt(token, spaceId, id) : apiGetSpace(token, spaceId)),
    }),
  );
}

function changeAccount(
  app: AppRuntime,
  account: SipAccount,
  done: string,
  failed: string,
  inputOf: (stored: SipAccount) => SipAccountInput | null,
): Promise<boolean> {
  return change(app, done, failed, async (token, spaceId) => {
    const { sip_accounts: accounts = [] } = await readTelephony(token, spaceId);
    // One that is gone is for the server to refuse.
    const stored = accounts.find(({ id }) => id === account.id) ?? account;
    const input = inputOf(stored);
    return input && apiUpdateSipAccount(token, spaceId, account.id, input);
  });
}

async function readTelephony(token: string, spaceId: string): Promise<SpaceTelephony> {
  return (await apiGetSpaceTelephony(token, spaceId)).telephony ?? {};
}

async function change(
  app: AppRuntime,
  done: string,
  failed: string,
  request: (...change: Parameters<SpaceChange>) => Promise<SpaceSnapshot | null>,
): Promise<boolean> {
  // What was done before would stand beside a failure.
  app.do.status.setNotice("");
  let isOvertaken = false;
  const isAnswered = await app.do.spaceActions.changeSpace(failed, async (token, spaceId) => {
    const answer = await request(token, spaceId);
    isOvertaken = !answer;
    return answer ?? apiGetSpace(token, spaceId);
  });
  const isDone = isAnswered && !isOvertaken;
  if (isDone) app.do.status.setNotice(done);
  return isDone;
}

function routeTitle(number: string, userId: string, sourceId = ""): string {
  return [number, userId, sourceId].join(" ");
}
