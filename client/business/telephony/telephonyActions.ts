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
  type TelephonySettingsInput,
} from "../../core/endpoints/telephony.ts";
import type { SipAccount, SpaceTelephony } from "../../records/telephony.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { createOnce, type Creation, type Listed, type Unanswered } from "../../spaces/createOnce.ts";
import type { SpaceChange } from "../../spaces/spaceActions.ts";
import { openSpace } from "../../spaces/spaceState.ts";
import { storedAccountInput } from "./formRules.ts";
import { withRegistrations } from "./registrationRules.ts";

const DELETIONS = {
  account: ["SIP-аккаунт удалён.", "Не удалось удалить SIP-аккаунт", apiDeleteSipAccount],
  trunk: ["SIP-транк удалён.", "Не удалось удалить SIP-транк", apiDeleteSipTrunk],
  binding: ["Привязка номера удалена.", "Не удалось удалить привязку номера", apiDeleteTelephonyBinding],
  extension: ["Добавочный Velmo удалён.", "Не удалось удалить добавочный Velmo", apiDeleteTelephonyExtension],
} as const;

// Each changes the space whose page is open, and tells whether it was done; a failure is in the error line.

export function handleSaveTelephonySettings(app: AppRuntime, settings: TelephonySettingsInput): Promise<boolean> {
  return change(app, "Настройки телефонии сохранены.", "Не удалось сохранить настройки телефонии", (token, spaceId) =>
    apiUpdateSpaceTelephony(token, spaceId, settings),
  );
}

export function handleMakeSipAccountDefault(app: AppRuntime, account: SipAccount): Promise<boolean> {
  const input = { ...storedAccountInput(account), isDefaultOutbound: true };
  const failed = "Не удалось обновить основной SIP-аккаунт";
  return change(app, "Основной SIP-аккаунт обновлён.", failed, (token, spaceId) =>
    apiUpdateSipAccount(token, spaceId, account.id, input),
  );
}

export function deleteEntry(app: AppRuntime, kind: keyof typeof DELETIONS, id: string): Promise<boolean> {
  const [done, failed, request] = DELETIONS[kind];
  return change(app, done, failed, (token, spaceId) => request(token, spaceId, id));
}

/** Without an id, for a new one. */
export function handleSaveSipAccount(
  app: AppRuntime,
  account: SipAccountInput,
  id: string | undefined,
  unanswered: Unanswered[],
): Promise<boolean> {
  const update = (token: string, spaceId: string, accountId: string) =>
    apiUpdateSipAccount(token, spaceId, accountId, account);
  if (id) {
    const done = "SIP-аккаунт сохранён. Настройки применяются автоматически.";
    return change(app, done, "Не удалось сохранить SIP-аккаунт", (token, spaceId) => update(token, spaceId, id));
  }
  const titleOf = (label = "", login = "") => `${label} ${login}`;
  return add(app, unanswered, {
    done: "SIP-аккаунт добавлен. Настройки применяются автоматически.",
    failed: "Не удалось добавить SIP-аккаунт",
    title: titleOf(account.label, account.sipUsername),
    listed: ({ sip_accounts = [] }) =>
      sip_accounts.map((one) => ({ id: one.id, title: titleOf(one.label, one.sip_username) })),
    create: (token, spaceId) => apiCreateSipAccount(token, spaceId, account),
    // The form may have been changed since the request that made it.
    adopt: update,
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

/** Reads how the accounts are registered now. Rejects when that fails. */
export async function refreshSipRegistrationStatus(app: AppRuntime, spaceId: string, signal: AbortSignal) {
  const login = currentLogin(app);
  if (!login) return;
  const { telephony = {} } = await apiGetSpaceTelephony(login.accessToken, spaceId, signal);
  if (signal.aborted || !login.isCurrent()) return;
  app.slice(openSpace).set(({ spaceSnapshot: held }) => ({
    spaceSnapshot:
      held?.space.id === spaceId && held.telephony
        ? { ...held, telephony: withRegistrations(held.telephony, telephony) }
        : held,
  }));
}

interface Addition extends Pick<Creation<unknown>, "title"> {
  readonly done: string;
  readonly failed: string;
  /** The entries of its kind, under titles that tell them apart. */
  listed(telephony: SpaceTelephony): Listed[];
  readonly create: SpaceChange;
  adopt?(token: string, spaceId: string, id: string): ReturnType<SpaceChange>;
}

/** One whose answer was lost is looked for before it is made again. */
function add(app: AppRuntime, unanswered: Unanswered[], addition: Addition): Promise<boolean> {
  const { done, failed, title, listed, create, adopt = (token, spaceId) => apiGetSpace(token, spaceId) } = addition;
  const before = listed(app.slice(openSpace).get().spaceSnapshot?.telephony ?? {});
  return change(app, done, failed, (token, spaceId) =>
    createOnce(unanswered, {
      title,
      before,
      create: () => create(token, spaceId),
      list: async () => listed((await apiGetSpaceTelephony(token, spaceId)).telephony ?? {}),
      adopt: ({ id }) => adopt(token, spaceId, id),
    }),
  );
}

async function change(app: AppRuntime, done: string, failed: string, request: SpaceChange): Promise<boolean> {
  const isDone = await app.do.spaceActions.changeSpace(failed, request);
  if (isDone) app.do.status.setNotice(done);
  return isDone;
}

function routeTitle(number: string, userId: string, sourceId = ""): string {
  return [number, userId, sourceId].join(" ");
}
