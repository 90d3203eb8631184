import { isDesktop } from "../../../core/desktop/bridge.ts";
import type { AuthenticatorChallenge } from "../../../records/session.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { signInForm } from "../signInForm.ts";
import { signInHandlers } from "../signInHandlers.ts";
import type { SignInMethods } from "../useSignInMethods.ts";
import { CodeField, StepButton, StepForm, SubmitButton } from "./StepForm.tsx";

export function AuthenticatorStep({ methods }: { methods: SignInMethods }) {
  const app = useApp();
  const signIn = app.resource(signInHandlers);
  const { authenticatorState: challenge, authenticatorCode } = useSlice(signInForm, (form) => form);
  if (!challenge) return null;
  const pending = challenge.status === "pending_verification";

  return (
    <StepForm step="authenticator" heading="Authenticator" onSubmit={signIn.verifyAuthenticatorCode}>
      {challenge.status === "setup_required" && <AuthenticatorSetup challenge={challenge} />}
      {pending ? (
        <div className="signInNotice">
          <strong>Номер ожидает ручной проверки.</strong>
          <p>После подтверждения в базе данных вернитесь сюда и снова выберите вход через Authenticator.</p>
        </div>
      ) : (
        <CodeField
          label="Код из приложения"
          value={authenticatorCode}
          onChange={(code) => app.slice(signInForm).set({ authenticatorCode: code })}
        />
      )}
      <div className="signInActions">
        {!pending && <SubmitButton>Продолжить</SubmitButton>}
        {!pending && methods.phoneAllowed && (
          <StepButton size="large" onClick={() => signIn.requestLoginCode(undefined, true)}>
            Звонок/SMS
          </StepButton>
        )}
        <StepButton variant="quiet" size="large" onClick={signIn.backToPhone}>
          Изменить номер
        </StepButton>
      </div>
    </StepForm>
  );
}

function AuthenticatorSetup({ challenge }: { challenge: AuthenticatorChallenge }) {
  const { authenticator_qr_data: qr, authenticator_url: url } = challenge;
  return (
    <div className="authenticatorSetup">
      {qr && <img src={qr} alt="QR для приложения-аутентификатора" />}
      {/* The host opens web, mail and phone addresses only. */}
      {url && !isDesktop() && (
        <a className="textButton" href={url}>
          Открыть приложение-аутентификатор
        </a>
      )}
    </div>
  );
}
