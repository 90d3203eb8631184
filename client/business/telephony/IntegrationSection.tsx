import { useState, type ChangeEvent, type FormEvent } from "react";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { StatusPill } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { useApp } from "../../runtime/context.ts";
import { canSaveSettings, settingsFormOf, settingsInput, type SettingsForm } from "./formRules.ts";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { handleSaveTelephonySettings } from "./telephonyActions.ts";

const TRANSPORTS = ["udp", "tcp"];

/** `isLeading`: its button is the page's main one. */
export function IntegrationSection({ facts, isLeading }: { facts: TelephonyFacts; isLeading: boolean }) {
  const app = useApp();
  const { settings } = facts.telephony;
  // Only what was touched, so that no other save on the page puts the rest back.
  const [touched, setTouched] = useState<Partial<SettingsForm>>({});
  const form = { ...settingsFormOf(settings), ...touched };

  const edit = (change: Partial<SettingsForm>) => setTouched({ ...touched, ...change });
  const field = (name: Exclude<keyof SettingsForm, "enabled">) => ({
    value: form[name],
    autoComplete: "off",
    spellCheck: false,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) => edit({ [name]: target.value }),
  });

  async function save(event: FormEvent) {
    event.preventDefault();
    if (!canSaveSettings(form)) return;
    if (await handleSaveTelephonySettings(app, settingsInput(form, settings))) setTouched({});
  }

  return (
    <PageSection
      title={
        <>
          Интеграция с ВАТС/SIP
          <StatusPill state={form.enabled ? "active" : undefined}>{form.enabled ? "Включено" : "Выключено"}</StatusPill>
        </>
      }
      hint="Включите телефонию для пространства и задайте параметры подключения к вашей ВАТС."
    >
      <form
        className="card formCard"
        aria-label="Интеграция с ВАТС/SIP"
        noValidate
        onSubmit={(event) => void save(event)}
      >
        <div className="formGrid">
          <TextField label="Провайдер" placeholder="Например, корпоративная ВАТС" {...field("provider")} />
          <TextField label="SIP-домен" placeholder="sip.example.com" {...field("sipDomain")} />
          <TextField label="Регистратор SIP" placeholder="registrar.example.com" {...field("sipRegistrarHost")} />
          <TextField label="Прокси SIP" placeholder="proxy.example.com" {...field("sipProxyHost")} />
        </div>
        <div className="formGrid telephonyTransport">
          <TextField label="Порт прокси" placeholder="5060" inputMode="numeric" {...field("sipProxyPort")} />
          <SelectField label="Транспорт SIP" {...field("sipTransport")}>
            {[...new Set([...TRANSPORTS, form.sipTransport])].map((transport) => (
              <option key={transport} value={transport}>
                {transport.toUpperCase()}
              </option>
            ))}
          </SelectField>
          <TextField
            label="Область авторизации (realm)"
            placeholder="По умолчанию — SIP-домен"
            {...field("sipRealm")}
          />
        </div>
        <Switch
          label="Телефония активна"
          hint="После включения можно настраивать SIP-регистрации, добавочные и входящие привязки."
          checked={form.enabled}
          onChange={(enabled) => edit({ enabled })}
        />
        <div className="buttonRow buttonRow-end">
          <Button
            type="submit"
            variant={isLeading ? "primary" : undefined}
            disabled={facts.busy || !canSaveSettings(form)}
          >
            Сохранить
          </Button>
        </div>
      </form>
    </PageSection>
  );
}
