import type { ChangeEvent, FormEvent } from "react";
import { useTyped } from "../../frame/forms/useTyped.ts";
import { SecretInput } from "../../look/administration/FormRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { Field, TextField } from "../../look/controls/Field.tsx";
import { PlusGlyph } from "../../look/icons/glyphs.ts";
import type { SipAccount } from "../../records/telephony.ts";
import { useApp } from "../../runtime/context.ts";
import {
  type AccountForm,
  accountFormOf,
  accountInput,
  canSaveAccount,
  LONGEST_EXPIRY,
  SHORTEST_EXPIRY,
} from "./formRules.ts";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { handleSaveSipAccount } from "./telephonyActions.ts";

interface AccountEditorProps {
  facts: TelephonyFacts;
  /** None for a new one. */
  account: SipAccount | undefined;
  onClose(): void;
}

export function AccountEditor({ facts, account, onClose }: AccountEditorProps) {
  const app = useApp();
  const { spaceId, userId, busy, telephony } = facts;
  const draft = useTyped<AccountForm>(`sipAccount:${spaceId}:${account?.id ?? ""}`, "password");
  const { type: edit } = draft;
  const form = { ...accountFormOf(account), ...draft.typed };
  const title = account ? "Изменить SIP-аккаунт" : "Новый SIP-аккаунт";

  const field = (name: Exclude<keyof AccountForm, "active" | "needsRegister">) => ({
    value: form[name],
    readOnly: busy,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => edit({ [name]: target.value }),
  });
  const plain = { autoComplete: "off", spellCheck: false };

  function close() {
    draft.forget();
    onClose();
  }

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!canSaveAccount(form)) return;
    // A new one belongs to who makes it; the first of a space is the one that calls go out by.
    const owner = account ?? { user_id: userId, is_default_outbound: !telephony.sip_accounts?.length };
    if (await handleSaveSipAccount(app, accountInput(form, owner), account?.id)) close();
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
      <div className="buttonRow buttonRow-end">
        {account && draft.unsavedMark}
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
