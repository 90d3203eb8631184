import type { ChangeEvent } from "react";
import { FormRow, InputRow, OptionsRow, SecretInput } from "../../look/administration/FormRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { KeyGlyph } from "../../look/icons/glyphs.ts";
import type { SpaceTelephony } from "../../records/telephony.ts";
import { CopyButton } from "../contactCentre/CopyButton.tsx";
import { callSourceOptions } from "../telephony/callSourceRules.ts";
import type { BridgeForm } from "./bridgeFormRules.ts";

interface ProviderFieldsProps {
  form: BridgeForm;
  /** It exists, and so do its secrets. */
  isStored: boolean;
  /** Undefined while it is being loaded. */
  telephony: SpaceTelephony | undefined;
  /** Set while it is on display, once after it was made. */
  apiToken: string;
  rotating: boolean;
  disabled: boolean;
  edit(change: Partial<BridgeForm>): void;
  onRotate(): void;
}

type TypedField = "botId" | "botToken" | "webhookUrl" | "webhookToken" | "extension";

const KEEP = "Оставьте пустым, чтобы не менять";

/** What a connection needs to know of its channel. A web chat has a panel of its own. */
export function ProviderFields(props: ProviderFieldsProps) {
  if (props.form.provider === "sip") return <SipFields {...props} />;
  return props.form.provider === "crafttalk" ? <CraftTalkFields {...props} /> : <BotFields {...props} />;
}

function typed(name: TypedField, { form, disabled, edit }: ProviderFieldsProps) {
  return {
    value: form[name],
    disabled,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => edit({ [name]: target.value }),
  };
}

function SipFields(props: ProviderFieldsProps) {
  const { form, telephony, disabled, edit } = props;
  const sources = callSourceOptions(telephony);
  const invitation = !telephony
    ? "Загрузка источников звонка…"
    : sources.length === 0
      ? "Сначала добавьте SIP-регистрацию или SIP-транк"
      : "Выберите источник";
  return (
    <>
      <OptionsRow
        label="Источник звонка"
        value={form.source}
        disabled={disabled || sources.length === 0}
        onChange={({ target }) => edit({ source: target.value })}
      >
        <option value="">{invitation}</option>
        {sources.map(({ key, label }) => (
          <option key={key} value={key}>
            {label}
          </option>
        ))}
      </OptionsRow>
      <Switch
        label="Любой добавочный или без добавочного номера"
        checked={form.anyExtension}
        disabled={disabled}
        onChange={(anyExtension) => edit({ anyExtension })}
      />
      {!form.anyExtension && (
        <InputRow label="Добавочный номер" placeholder="+79991234567 или 101" {...typed("extension", props)} />
      )}
    </>
  );
}

function CraftTalkFields(props: ProviderFieldsProps) {
  const { isStored, apiToken, rotating, disabled, onRotate } = props;
  return (
    <>
      <InputRow
        label="Webhook URL CraftTalk"
        placeholder="https://crafttalk.example.ru/webhooks/velmo"
        spellCheck={false}
        {...typed("webhookUrl", props)}
      />
      <FormRow label="Webhook token">
        {(control) => (
          <SecretInput
            {...control}
            stored={isStored}
            placeholder={isStored ? KEEP : "Обязателен"}
            {...typed("webhookToken", props)}
          />
        )}
      </FormRow>
      {apiToken && (
        <FormRow
          label="API-токен показывается только сейчас"
          hint="Скопируйте токен в incoming-agent CraftTalk. После закрытия формы восстановить его нельзя."
        >
          {() => <CopyButton once label="Скопировать API-токен" value={apiToken} />}
        </FormRow>
      )}
      {isStored && (
        <div className="buttonRow buttonRow-end">
          <Button icon={KeyGlyph} busy={rotating} disabled={disabled} onClick={() => onRotate()}>
            Ротировать API-токен
          </Button>
        </div>
      )}
    </>
  );
}

function BotFields(props: ProviderFieldsProps) {
  return (
    <>
      <InputRow label="Бот / внешний идентификатор" spellCheck={false} {...typed("botId", props)} />
      <FormRow label="Токен">
        {(control) => (
          <SecretInput
            {...control}
            stored={props.isStored}
            placeholder={props.isStored ? KEEP : undefined}
            {...typed("botToken", props)}
          />
        )}
      </FormRow>
    </>
  );
}
