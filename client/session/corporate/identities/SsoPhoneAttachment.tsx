import { type SyntheticEvent, useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { Button } from "../../../look/controls/Button.tsx";
import { TextField } from "../../../look/controls/Field.tsx";
import { CheckGlyph, MobileGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { HandshakePanel, HandshakeProgress } from "../../handshake/HandshakePanel.tsx";
import { sessionState } from "../../sessionState.ts";
import { useSecondsUntil } from "../../signIn/useSecondsUntil.ts";
import type { SsoClient } from "../client/ssoClient.ts";
import { withoutDoubledCountryCode } from "../../signIn/phoneNumberRules.ts";
import { maskedPhoneHint } from "../phoneAttachment.ts";
import { handlePhoneAttached } from "../phoneAttachment.ts";
import { createPhoneAttachmentFlow, PHONE_LINK_EXPIRED, type PhoneAttachmentFlow } from "./phoneAttachmentFlow.ts";

interface SsoPhoneAttachmentProps {
  client: SsoClient;
  userId: string;
  disabled: boolean;
  onOpenChange(open: boolean): void;
}

const CHECK_LABEL = "Проверить привязку телефона";

/** Gives a phone number to an account that was opened through corporate sign-on. */
export function SsoPhoneAttachment({ client, userId, disabled, onOpenChange }: SsoPhoneAttachmentProps) {
  const app = useApp();
  const flow = useMemo(
    () => createPhoneAttachmentFlow(client, userId, (phone) => handlePhoneAttached(app, phone)),
    [client, userId, app],
  );
  useEffect(() => flow.start(), [flow]);
  const { step, account, error, busy } = useStore(flow.store);
  const hadPhone = useSlice(sessionState, (state) => state.session?.user.has_phone);
  if (step === "closed" && (account?.has_phone ?? hadPhone)) return null;

  const locked = busy || disabled;
  const report = (
    <>
      {busy && <HandshakeProgress>Проверяем привязку телефона…</HandshakeProgress>}
      {error && <Banner variant="danger">{error}</Banner>}
    </>
  );

  function submit(event: SyntheticEvent) {
    event.preventDefault();
    if (!locked) void (step === "phone" ? flow.requestCode() : flow.confirmCode());
  }

  return (
    <HandshakePanel
      label="Привязка телефона"
      heading="Привязка телефона"
      open={step !== "closed"}
      onOpenChange={onOpenChange}
      step={step}
      busy={busy}
      entry={
        <>
          {report}
          <Button icon={MobileGlyph} disabled={locked} onClick={flow.open}>
            {account && !error ? "Привязать телефон" : CHECK_LABEL}
          </Button>
        </>
      }
    >
      <form className="handshakeForm" noValidate onSubmit={submit}>
        {step === "phone" && <PhoneField flow={flow} disabled={locked} />}
        {step === "code" && <CodeField flow={flow} disabled={locked} />}
        {step === "uncertain" && (
          <p className="handshakeText">
            Результат ещё не подтверждён. Проверьте состояние аккаунта перед повторной попыткой. Код и запрос не
            отправляются повторно.
          </p>
        )}
        {step === "done" && account && (
          <Banner icon={CheckGlyph}>Телефон {maskedPhoneHint(account)} привязан. Ваш аккаунт и чаты сохранены.</Banner>
        )}
        {report}
        <div className="handshakeActions">
          {(step === "phone" || step === "code") && (
            <Button type="submit" variant="primary" disabled={locked}>
              {step === "phone" ? "Получить SMS для привязки" : "Подтвердить телефон"}
            </Button>
          )}
          {(step === "code" || step === "uncertain") && (
            <Button disabled={locked} onClick={flow.check}>
              {CHECK_LABEL}
            </Button>
          )}
          <Button variant={step === "done" ? "primary" : "quiet"} disabled={locked} onClick={flow.close}>
            {step === "done" ? "Готово" : "Отмена привязки телефона"}
          </Button>
        </div>
      </form>
    </HandshakePanel>
  );
}

function PhoneField({ flow: { store }, disabled }: { flow: PhoneAttachmentFlow; disabled: boolean }) {
  const { phone } = useStore(store);
  return (
    <>
      <p className="handshakeText">
        Добавьте номер к этому аккаунту. Профиль, чаты и корпоративный вход сохранятся. Возможность входа по телефону
        зависит от политики сервера.
      </p>
      <TextField
        label="Номер телефона"
        aria-label="Номер для привязки"
        hint="Нужен основной вход не более пяти минут назад. Вход по QR-коду не подходит. Привязка доступна, если администратор сервера разрешил её и настроил SMS."
        type="tel"
        autoComplete="tel"
        data-autofocus
        disabled={disabled}
        value={phone}
        onChange={(event) => store.setState({ phone: withoutDoubledCountryCode(event.target.value) })}
      />
    </>
  );
}

function CodeField({ flow: { store }, disabled }: { flow: PhoneAttachmentFlow; disabled: boolean }) {
  const { phone, code, link } = useStore(store);
  const seconds = useSecondsUntil(link && Date.parse(link.expires_at));
  return (
    <>
      <p className="handshakeText">Введите код из SMS для номера {phone}. Код обычного входа не подходит.</p>
      <TextField
        label="Код из SMS"
        aria-label="Код привязки из SMS"
        hint={seconds > 0 ? `Осталось ${seconds} сек.` : PHONE_LINK_EXPIRED}
        inputMode="numeric"
        autoComplete="one-time-code"
        maxLength={6}
        data-autofocus
        disabled={disabled}
        value={code}
        onChange={(event) => store.setState({ code: event.target.value })}
      />
    </>
  );
}
