import { useApp, useSlice } from "../../../runtime/context.ts";
import { signInForm } from "../signInForm.ts";
import { signInHandlers } from "../signInHandlers.ts";
import { describeResendWait, otpChannelLabel } from "../signInTexts.ts";
import { useSecondsUntil } from "../useSecondsUntil.ts";
import type { SignInMethods } from "../useSignInMethods.ts";
import { CodeField, StepButton, StepForm, SubmitButton } from "./StepForm.tsx";

export function VerifyStep({ methods }: { methods: SignInMethods }) {
  const app = useApp();
  const signIn = app.resource(signInHandlers);
  const { requestState: request, phoneInput, otpInput, otpRetryAt } = useSlice(signInForm, (form) => form);
  const wait = useSecondsUntil(otpRetryAt);
  if (!request) return null;

  return (
    <StepForm step="verify" heading="Подтверждение кода" onSubmit={signIn.verifyLoginCode}>
      {request.dev_code && (
        <p className="signInTestCode">
          Тестовый код <code>{request.dev_code}</code>
        </p>
      )}
      <CodeField
        label="Код подтверждения"
        value={otpInput}
        onChange={(code) => app.slice(signInForm).set({ otpInput: code })}
      />
      <div className="signInActions">
        <SubmitButton>Продолжить</SubmitButton>
        <StepButton variant="quiet" size="large" onClick={signIn.backToPhone}>
          Изменить номер
        </StepButton>
      </div>
      <div className="signInResend">
        <p>Ваш номер: {phoneInput}</p>
        <p>Текущий способ доставки: {otpChannelLabel(request.delivery_channel)}</p>
        <p>Не получили код? {describeResendWait(wait)}</p>
        <div>
          <StepButton size="small" disabled={wait > 0} onClick={() => signIn.resendLoginCode("sms")}>
            Отправить SMS
          </StepButton>
          {request.available_channels?.includes("otp_call") && (
            <StepButton size="small" disabled={wait > 0} onClick={() => signIn.resendLoginCode("otp_call")}>
              Звонок с кодом
            </StepButton>
          )}
          {request.is_new_user && methods.authenticatorAllowed && (
            <StepButton size="small" onClick={signIn.requestAuthenticatorLogin}>
              Войти через Authenticator
            </StepButton>
          )}
        </div>
      </div>
    </StepForm>
  );
}
