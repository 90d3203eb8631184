import type { ReactNode } from "react";
import { TextField } from "../../../look/controls/Field.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { withoutDoubledCountryCode } from "../phoneNumberRules.ts";
import { changeInviteCode, signInForm } from "../signInForm.ts";
import { signInHandlers } from "../signInHandlers.ts";
import type { SignInMethods } from "../useSignInMethods.ts";
import { StepButton, StepForm, SubmitButton } from "./StepForm.tsx";

interface PhoneStepProps {
  heading: string;
  methods: SignInMethods;
  selector: ReactNode;
  editingServer: boolean;
}

export function PhoneStep({ heading, methods, selector, editingServer }: PhoneStepProps) {
  const signIn = useApp().resource(signInHandlers);
  const phoneInput = useSlice(signInForm, (form) => form.phoneInput);
  const inviteRequired = useSlice(signInForm, (form) => form.inviteRequired);
  const busy = useSlice(statusLine, (line) => line.busy);

  function submit() {
    if (editingServer) return;
    void (methods.phoneAllowed ? signIn.requestLoginCode() : signIn.requestAuthenticatorLogin());
  }

  return (
    <StepForm step="phone" heading={heading} onSubmit={submit}>
      <TextField
        label="Номер телефона"
        type="tel"
        autoComplete="tel"
        placeholder="+79991234567"
        disabled={busy || editingServer}
        value={phoneInput}
        onChange={(event) => signIn.changePhone(withoutDoubledCountryCode(event.target.value))}
      />
      {selector}
      {!editingServer && (
        <>
          {inviteRequired && <InviteField />}
          <PhoneActions methods={methods} />
          {inviteRequired && (
            <WaitlistNotice offersAuthenticator={methods.phoneAllowed && methods.authenticatorAllowed} />
          )}
        </>
      )}
    </StepForm>
  );
}

function InviteField() {
  const app = useApp();
  const inviteCodeInput = useSlice(signInForm, (form) => form.inviteCodeInput);
  const busy = useSlice(statusLine, (line) => line.busy);
  return (
    <TextField
      label="Код приглашения (для новых пользователей)"
      placeholder="Приглашение из ссылки"
      autoComplete="off"
      spellCheck={false}
      autoFocus
      disabled={busy}
      value={inviteCodeInput}
      onChange={(event) => changeInviteCode(app, event.target.value)}
    />
  );
}

function WaitlistNotice({ offersAuthenticator }: { offersAuthenticator: boolean }) {
  const signIn = useApp().resource(signInHandlers);
  const waitlistJoined = useSlice(signInForm, (form) => form.waitlistJoined);
  return (
    <div className="signInNotice">
      <strong>Регистрация доступна только по приглашению.</strong>
      <p>Если у вас пока нет инвайта, можно оставить номер в листе ожидания. Используем текущий введенный номер.</p>
      <StepButton disabled={waitlistJoined} onClick={signIn.joinWaitlist}>
        {waitlistJoined ? "Вы уже в листе ожидания" : "Встать в лист ожидания"}
      </StepButton>
      {offersAuthenticator && (
        <StepButton variant="quiet" onClick={signIn.requestAuthenticatorLogin}>
          Войти через Authenticator
        </StepButton>
      )}
    </div>
  );
}

function PhoneActions({ methods: { phoneAllowed, authenticatorAllowed } }: { methods: SignInMethods }) {
  const signIn = useApp().resource(signInHandlers);
  const { inviteRequired, inviteCodeInput, failedAvailableChannels } = useSlice(signInForm, (form) => form);
  const invitedButUnreached = failedAvailableChannels !== null && inviteCodeInput !== "";
  return (
    <div className="signInActions">
      {phoneAllowed && <SubmitButton>Получить код</SubmitButton>}
      {phoneAllowed && failedAvailableChannels?.includes("sms") && (
        <StepButton size="large" onClick={() => signIn.requestLoginCode("sms")}>
          Отправить SMS
        </StepButton>
      )}
      {!phoneAllowed && <SubmitButton>Войти через Authenticator</SubmitButton>}
      {phoneAllowed && authenticatorAllowed && !inviteRequired && invitedButUnreached && (
        <StepButton variant="quiet" size="large" onClick={signIn.requestAuthenticatorLogin}>
          Войти через Authenticator
        </StepButton>
      )}
    </div>
  );
}
