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
import type { SipAccount } from "../../records/telephony.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import type { SpaceChange } from "../../spaces/spaceActions.ts";
import { loadSpaceTelephonySection } from "../../spaces/spaceLoading.ts";
import { openSpace, storeSpaceTelephony } from "../../spaces/spaceState.ts";
import { storedAccountInput } from "./formRules.ts";
import { isChanged, withRegistrations } from "./registrationRules.ts";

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
  return change(app, "Основной SIP-аккаунт обновлён.", "Не удалось обновить основной SIP-аккаунт", (token, spaceId) =>
    apiUpdateSipAccount(token, spaceId, account.id, input),
  );
}

/** Without an id it makes one. */
export function handleSaveSipAccount(app: AppRuntime, account: SipAccountInput, id?: string): Promise<boolean> {
  return change(
    app,
    `SIP-аккаунт ${id ? "сохранён" : "добавлен"}. Настройки применяются автоматически.`,
    id ? "Не удалось сохранить SIP-аккаунт" : "Не удалось добавить SIP-аккаунт",
    (token, spaceId) =>
      id ? apiUpdateSipAccount(token, spaceId, id, account) : apiCreateSipAccount(token, spaceId, account),
  );
}

export function deleteEntry(app: AppRuntime, kind: keyof typeof DELETIONS, id: string): Promise<boolean> {
  const [done, failed, request] = DELETIONS[kind];
  return change(app, done, failed, (token, spaceId) => request(token, spaceId, id));
}

export function handleCreateSipTrunk(app: AppRuntime, trunk: SipTrunkInput): Promise<boolean> {
  return change(app, "SIP-транк добавлен.", "Не удалось добавить SIP-транк", (token, spaceId) =>
    apiCreateSipTrunk(token, spaceId, trunk),
  );
}

export function handleCreateNumberBinding(app: AppRuntime, binding: TelephonyBindingInput): Promise<boolean> {
  return change(app, "Привязка номера сохранена.", "Не удалось сохранить привязку номера", (token, spaceId) =>
    apiCreateTelephonyBinding(token, spaceId, binding),
  );
}

export function handleCreateInternalExtension(app: AppRuntime, extension: TelephonyExtensionInput): Promise<boolean> {
  return change(app, "Добавочный Velmo сохранён.", "Не удалось сохранить добавочный Velmo", (token, spaceId) =>
    apiCreateTelephonyExtension(token, spaceId, extension),
  );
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
  storeSpaceTelephony(app, spaceId, withRegistrations(held.telephony, telephony));
}

async function change(app: AppRuntime, done: string, failed: string, request: SpaceChange): Promise<boolean> {
  // What was done before would stand beside a failure.
  app.do.status.setNotice("");
  const isDone = await app.do.spaceActions.changeSpace(failed, request);
  if (isDone) app.do.status.setNotice(done);
  return isDone;
}
