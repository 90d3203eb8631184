import type { ChangeEvent, FormEvent } from "react";
import { RivalEdit } from "../../frame/forms/RivalEdit.tsx";
import { UnsavedMark } from "../../frame/forms/UnsavedMark.tsx";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { SecretInput } from "../../look/administration/FormRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { Field, TextField } from "../../look/controls/Field.tsx";
import { PlusGlyph } from "../../look/icons/firstGlyphs.ts";
import type { SipAccount } from "../../records/telephony.ts";
import { useApp } from "../../runtime/context.ts";
import { unansweredOf } from "../../core/requests/createOnce.ts";
import {
  accountFormOf,
  accountInput,
  canSaveAccount,
  LONGEST_EXPIRY,
  SHORTEST_EXPIRY,
  type AccountForm,
} from "./formRules.ts";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { handleCreateSipAccount, handleUpdateSipAccount } from "./telephonyActions.ts";

interface AccountEditorProps {
  facts: TelephonyFacts;
  /** None for a new one. */
  account: SipAccount | undefined;
  onClose(): void;
}

export function AccountEditor({ facts, account, onClose }: AccountEditorProps) {
  const app = useApp();
  const { spaceId, userId, busy, telephony } = facts;
  const formName = `sipAccount:${spaceId}:${account?.id ?? ""}`;
  const stored = accountFormOf(account);
  const { typed, type: edit, forget, rival } = useOldTyped<AccountForm>(formName, stored, "password");
  const form = { ...stored, ...typed };
  const title = account ? "Изменить SIP-аккаунт" : "Новый SIP-аккаунт";

  const field = (name: Exclude<keyof AccountForm, "active" | "needsRegister">) => ({
    value: form[name],
    // The form of a new one stays, with what is typed since.
    readOnly: busy && account !== undefined,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => edit({ [name]: target.value }),
  });
  const plain = { autoComplete: "off", spellCheck: false };

  function close() {
    forget();
    onClose();
  }

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!canSaveAccount(form)) return;
    if (account) {
      if (await handleUpdateSipAccount(app, account, typed)) close();
      return;
    }
    // It belongs to who makes it; the first of a space is the one that calls go out by.
    const input = accountInput(form, { user_id: userId, is_default_outbound: !telephony.sip_accounts?.length });
    if (await handleCreateSipAccount(app, input, unansweredOf(app, formName))) forget(typed);
  }

  return (
    <form
      ref={account && bringIntoView}
      className={account ? "inlineEditor inlineEditor-opened" : "inlineEditor"}
      aria-label={title}
      noValidate
      onSubmit={(event) => void save(event)}
    >
      <h4>{title}</h4>
      <div className="formGrid">
        <TextField label="Метка" placeholder="Рабочий" autoFocus={Boolean(account)} {...plain} {...field("label")} />
        <TextField label="Логин SIP" placeholder="user@sip.example.com" {...plain} {...field("login")} />
        <Field label="Пароль SIP">
          {(control) => (
            <SecretInput
              {...control}
              stored={Boolean(account)}
              placeholder={account ? "Оставьте пустым, чтобы сохранить пароль" : "Пароль"}
              {...field("password")}
            />
          )}
        </Field>
        <TextField label="SIP URI" placeholder="sip:user@example.com" {...plain} {...field("uri")} />
        <TextField label="Caller ID" placeholder="+79991234567" inputMode="tel" {...plain} {...field("callerId")} />
        <TextField
          label="Срок регистрации, секунд"
          type="number"
          min={SHORTEST_EXPIRY}
          max={LONGEST_EXPIRY}
          {...field("expirySeconds")}
        />
      </div>
      <Switch label="Аккаунт включён" checked={form.active} disabled={busy} onChange={(active) => edit({ active })} />
      <Switch
        label="Требует REGISTER"
        hint="Если ВАТС требует регистрацию, Велмо будет отслеживать ее статус."
        checked={form.needsRegister}
        disabled={busy}
        onChange={(needsRegister) => edit({ needsRegister })}
      />
      {account && <RivalEdit rival={rival} />}
      <div className="buttonRow buttonRow-end">
        <UnsavedMark isUnsaved={account !== undefined && Object.keys(typed).length > 0} />
        {account && (
          <Button variant="quiet" disabled={busy} onClick={close}>
            Отменить редактирование
          </Button>
        )}
        <Button
          type="submit"
          variant={account && "primary"}
          icon={account ? undefined : PlusGlyph}
          disabled={busy || !canSaveAccount(form)}
        >
          {account ? "Сохранить изменения" : "Добавить SIP-аккаунт"}
        </Button>
      </div>
    </form>
  );
}
