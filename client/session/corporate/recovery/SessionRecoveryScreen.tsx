import { useCallback, useState } from "react";
import type { SessionRecoverySnapshot } from "../../../core/recovery/sessionRecovery.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import type { AuthReply } from "../../../records/session.ts";
import { HandshakeProgress } from "../../handshake/HandshakePanel.tsx";
import { CurrentServerBadge } from "../../servers/CurrentServerBadge.tsx";
import { useServerList } from "../../servers/useServerList.ts";
import { SignInLayout } from "../../signIn/page/SignInLayout.tsx";
import { clearRecoveryCredentials } from "../recoveryCredentials.ts";
import { SsoReauthentication } from "../signOn/SsoReauthentication.tsx";
import { assertRecoveryReady, finishRecoveryToSignIn, saveRecoveredSession } from "./recoveryOutcome.ts";
import "../../signIn/SignInCard.css";
import "./SessionRecoveryScreen.css";

export function SessionRecoveryScreen({ recovery, phase }: SessionRecoverySnapshot) {
  const { servers } = useServerList();
  const [confirming, setConfirming] = useState(false);
  const [leaving, setLeaving] = useState(false);
  const [error, setError] = useState("");
  const assertCurrent = useCallback(() => assertRecoveryReady(recovery), [recovery]);
  const save = useCallback((reply: AuthReply) => saveRecoveredSession(recovery, reply), [recovery]);
  const getAccessToken = useCallback(() => recovery.source.accessToken, [recovery]);
  const { user, currentDevice } = recovery.source;

  function clearAgain() {
    setError("");
    clearRecoveryCredentials(recovery).catch(() => setError("Перезапустите приложение и войдите заново."));
  }

  function leave() {
    if (leaving) return;
    setLeaving(true);
    setError("");
    finishRecoveryToSignIn(recovery).catch(() => {
      setError("Не удалось завершить выход. Повторите попытку или перезапустите приложение.");
      setLeaving(false);
    });
  }

  return (
    <SignInLayout step="authenticator">
      <CurrentServerBadge servers={servers} />
      <div className="signInStep">
        {!confirming && (
          <>
            <h1>Подтвердите вход</h1>
            <p>Сессия больше не доступна. Подтвердите ту же рабочую учётную запись, чтобы вернуться к своим чатам.</p>
          </>
        )}
        {phase === "clearing" && <HandshakeProgress>Завершаем предыдущую сессию…</HandshakeProgress>}
        {phase === "error" && (
          <>
            <Banner variant="danger">
              Не удалось очистить данные входа на устройстве. Подтверждение пока недоступно.
            </Banner>
            <Button variant="primary" size="large" onClick={clearAgain}>
              Повторить очистку
            </Button>
          </>
        )}
        {phase === "ready" && (
          <SsoReauthentication
            recoveryScreen
            userId={user.id}
            deviceId={currentDevice?.device_id ?? ""}
            getAccessToken={getAccessToken}
            assertCurrent={assertCurrent}
            onComplete={save}
            onOpenChange={setConfirming}
            onRecoveryExit={leave}
          />
        )}
        {error && <Banner variant="danger">{error}</Banner>}
        {!confirming && phase !== "clearing" && (
          <div className="recoveryExit">
            <p className="handshakeHint">
              Если доступ отозван или нужен другой аккаунт, вернитесь к обычному входу. После перезапуска приложения
              потребуется войти заново.
            </p>
            <Button size="large" disabled={leaving} onClick={leave}>
              Вернуться к входу
            </Button>
          </div>
        )}
      </div>
    </SignInLayout>
  );
}
