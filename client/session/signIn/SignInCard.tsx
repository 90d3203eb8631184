import { useState } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { Skeleton } from "../../look/status/Skeleton.tsx";
import { useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { SsoLoginEntry } from "../corporate/signOn/SsoLoginEntry.tsx";
import { QrSignInPanel } from "../pairing/PairingPanel.tsx";
import { CurrentServerBadge } from "../servers/CurrentServerBadge.tsx";
import { ServerSelector } from "../servers/ServerSelector.tsx";
import { useServerList } from "../servers/useServerList.ts";
import type { SignInStep } from "../sessionState.ts";
import { AuthenticatorStep } from "./steps/AuthenticatorStep.tsx";
import { PhoneStep } from "./steps/PhoneStep.tsx";
import { ProfileStep } from "./steps/ProfileStep.tsx";
import { StepHeader } from "./steps/StepForm.tsx";
import { VerifyStep } from "./steps/VerifyStep.tsx";
import { SIGN_IN_BY_PHONE, signInStepHint } from "./stepTexts.ts";
import { type SignInMethods, useSignInMethods } from "./useSignInMethods.ts";
import "./SignInCard.css";

const HEADING = "Вход в Велмо Мессенджер";

/** The current step, or the reason why this server offers none. */
export function SignInCard({ step, inLanding = false }: { step: SignInStep; inLanding?: boolean }) {
  const list = useServerList();
  const methods = useSignInMethods(list.servers?.active ?? null, !list.loading && !list.error);
  const busy = useSlice(statusLine, (line) => line.busy);
  const [editingServer, setEditingServer] = useState(false);
  const [ssoOpen, setSsoOpen] = useState(false);
  const [ssoAvailable, setSsoAvailable] = useState<boolean | null>(null);
  const [qrOpen, setQrOpen] = useState(false);
  if (list.error) return <Banner variant="danger">{list.error}</Banner>;

  const formAvailable = !list.loading && (methods.phoneAllowed || methods.authenticatorAllowed || step === "profile");
  const panelOpen = step === "phone" && (ssoOpen || qrOpen);
  const checking = list.loading || methods.loading || (step === "phone" && ssoAvailable === null);
  const selector = (
    <ServerSelector
      servers={list.servers}
      mayChange={step === "phone" && !busy}
      editing={editingServer}
      onEditingChange={setEditingServer}
    />
  );

  return (
    <>
      <CurrentServerBadge servers={list.servers} />
      {!formAvailable && !panelOpen && (
        <div className="signInStep">
          {!editingServer && (
            <MethodsStatus methods={methods} checking={checking} ssoAvailable={ssoAvailable === true} />
          )}
          {selector}
        </div>
      )}
      {formAvailable && step === "phone" && !panelOpen && (
        <PhoneStep
          heading={inLanding ? "Войдите, чтобы продолжить" : HEADING}
          methods={methods}
          selector={selector}
          editingServer={editingServer}
        />
      )}
      {formAvailable && step === "verify" && <VerifyStep methods={methods} />}
      {formAvailable && step === "authenticator" && <AuthenticatorStep methods={methods} />}
      {formAvailable && step === "profile" && <ProfileStep />}
      {step === "phone" && !list.loading && (
        <div
          className="signInOther"
          key={`${list.servers?.active?.instanceId}/${methods.revision}`}
          hidden={editingServer}
        >
          <div hidden={qrOpen}>
            <SsoLoginEntry
              entryVariant={formAvailable || methods.loading ? "secondary" : "primary"}
              disabled={busy}
              onOpenChange={setSsoOpen}
              onAvailabilityChange={setSsoAvailable}
            />
          </div>
          <div hidden={ssoOpen}>
            <QrSignInPanel disabled={busy} onOpenChange={setQrOpen} />
          </div>
        </div>
      )}
    </>
  );
}

interface MethodsStatusProps {
  methods: SignInMethods;
  checking: boolean;
  ssoAvailable: boolean;
}

function MethodsStatus({ methods, checking, ssoAvailable }: MethodsStatusProps) {
  const statusText = useSlice(statusLine, (line) => line.statusText);
  // Such as the reason for a sign-out, without the request for a number: there is no field for one.
  const news = statusText.replace(SIGN_IN_BY_PHONE, "").replace(signInStepHint("phone"), "").trim();
  const status = checking ? "Проверяем способы входа…" : `${news} ${explainMissingForm(methods, ssoAvailable)}`.trim();
  return (
    <>
      <StepHeader heading={HEADING} status={status} />
      {checking && (
        <div className="signInSkeleton">
          <Skeleton />
          <Skeleton />
        </div>
      )}
      {!checking && (methods.error || (methods.required && !ssoAvailable)) && (
        <Button size="large" onClick={methods.retry}>
          Повторить проверку
        </Button>
      )}
    </>
  );
}

function explainMissingForm({ error, required }: SignInMethods, ssoAvailable: boolean): string {
  if (error) return error;
  if (ssoAvailable) return "Войдите через корпоративную учётную запись.";
  return required
    ? "Корпоративный вход временно недоступен. Повторите попытку или обратитесь к администратору."
    : "Этот сервер требует способ входа, который пока не поддерживается приложением. Обратитесь к администратору.";
}
