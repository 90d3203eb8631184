import { useCallback } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import type { AuthReply } from "../../../records/session.ts";
import { HandshakeProgress } from "../../handshake/HandshakePanel.tsx";
import { createSsoReauthClient } from "../client/ssoClient.ts";
import { SsoError } from "../client/ssoError.ts";
import { SsoLogin } from "./SsoLogin.tsx";
import { useSsoClient } from "./useSsoClient.ts";

interface SsoReauthenticationProps {
  userId: string;
  deviceId: string;
  getAccessToken(): string;
  /** Throws once the session or recovery has changed. A new function, here or in the two beside it, starts afresh. */
  assertCurrent(): void;
  onComplete(reply: AuthReply): unknown;
  onOpenChange(open: boolean): void;
  onRecoveryExit(): void;
  recoveryScreen?: boolean;
}

/** Confirms a corporate session with the identity that opened it. */
export function SsoReauthentication(props: SsoReauthenticationProps) {
  const { userId, deviceId, getAccessToken, assertCurrent, recoveryScreen } = props;
  const createClient = useCallback(
    (signal: AbortSignal) =>
      createSsoReauthClient(signal, {
        userId,
        deviceId,
        getAccessToken,
        assertCurrent() {
          if (signal.aborted) throw new SsoError("Сессия изменена. Откройте подтверждение заново.");
          assertCurrent();
        },
      }),
    [userId, deviceId, getAccessToken, assertCurrent],
  );
  const { client, error, retry } = useSsoClient(createClient);

  if (error) {
    return (
      <div className={recoveryScreen ? "handshake handshake-standalone" : "handshake"}>
        <Banner variant="danger">{error}</Banner>
        <Button onClick={retry}>Обновить подтверждение входа</Button>
      </div>
    );
  }
  if (!client) return <HandshakeProgress>Проверяем способы входа…</HandshakeProgress>;
  return (
    <SsoLogin
      client={client}
      onComplete={props.onComplete}
      onOpenChange={props.onOpenChange}
      onRecoveryExit={props.onRecoveryExit}
      standalone={recoveryScreen}
      entryVariant={recoveryScreen ? "primary" : "secondary"}
      backLabel={recoveryScreen ? "Вернуться к подтверждению" : undefined}
    />
  );
}
