import { useCallback, useEffect, useEffectEvent, useMemo, useState } from "react";
import { useStore } from "zustand";
import { isSameSession, sessionOwnerKey } from "../../../core/tokens/accessToken.ts";
import { CheckGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { Card } from "../../../look/surfaces/Card.tsx";
import type { AuthReply, AuthSession } from "../../../records/session.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { currentLogin } from "../../login.ts";
import { currentSession, sessionState } from "../../sessionState.ts";
import { createSsoLinkClient, type SsoClient, type SsoLinkResult } from "../client/ssoClient.ts";
import type { SsoAccountContext } from "../client/ssoConnection.ts";
import { SsoError } from "../client/ssoError.ts";
import { handleReauthenticated, REAUTHENTICATED } from "../reauthentication.ts";
import { SsoLogin } from "../signOn/SsoLogin.tsx";
import { SsoReauthentication } from "../signOn/SsoReauthentication.tsx";
import { useSsoClient } from "../signOn/useSsoClient.ts";
import { createIdentityList, isBlocked } from "./identityList.ts";
import { IdentityOverview } from "./IdentityOverview.tsx";
import { SsoPhoneAttachment } from "./SsoPhoneAttachment.tsx";
import "./SsoIdentitySettings.css";

interface SectionProps {
  session: AuthSession;
  /** The session's token is the fruit of a confirmation made here. */
  justConfirmed: boolean;
  onConfirmed(accessToken: string): void;
}

type Procedure = "link" | "phone" | "confirm";

/** The corporate ways into the signed-in account. Draws nothing on a server that has none. */
export function SsoIdentitySettings() {
  const session = useSlice(sessionState, (state) => state.session);
  const [confirmedToken, setConfirmedToken] = useState("");
  if (!session) return null;
  return (
    <LoginSection
      key={sessionOwnerKey(session, "corporateIdentities")}
      session={session}
      justConfirmed={confirmedToken === session.accessToken}
      onConfirmed={setConfirmedToken}
    />
  );
}

/** Lives as long as one login: its client acts for no other. A renewed token interrupts nothing. */
function LoginSection(props: SectionProps) {
  const app = useApp();
  const account = useMemo(() => {
    const login = currentLogin(app);
    return {
      getAccessToken: () => currentSession(app)?.accessToken ?? "",
      assertCurrent() {
        if (!login?.isCurrent()) throw new SsoError("Аккаунт изменён. Откройте настройки заново.");
      },
    };
  }, [app]);
  const { client, retry } = useSsoClient(
    useCallback((signal: AbortSignal) => createSsoLinkClient(signal, account), [account]),
  );
  return client && <IdentityCard {...props} client={client} account={account} onStartAfresh={retry} />;
}

interface CardProps extends SectionProps {
  client: SsoClient<SsoLinkResult>;
  account: SsoAccountContext;
  onStartAfresh(): void;
}

function IdentityCard(props: CardProps) {
  const { client, account, justConfirmed, onConfirmed } = props;
  const { accessToken, user, corporateLogin, currentDevice } = props.session;
  const app = useApp();
  const list = useMemo(() => createIdentityList(client), [client]);
  useEffect(() => list.start(), [list]);
  const blocked = useStore(list.store, isBlocked);
  const asking = useStore(list.store, (state) => state.chosen !== null);
  const [expanded, setExpanded] = useState<Procedure | null>(null);

  // After a long sleep the server may have refused the list only because the token had run out.
  const retryRefused = useEffectEvent(() => {
    if (!expanded && list.store.getState().sessionUnavailable) props.onStartAfresh();
  });
  useEffect(() => retryRefused(), [accessToken]);

  const saveConfirmation = useCallback(
    (reply: AuthReply) => {
      handleReauthenticated(app, reply, account.getAccessToken());
      onConfirmed(reply.access_token);
    },
    [app, account, onConfirmed],
  );

  function signInAgain() {
    if (isSameSession(currentSession(app), accessToken)) void app.do.leaving.leaveAccount();
  }

  const hides = (procedure: Procedure) => asking || (expanded !== null && expanded !== procedure);
  const follow = (procedure: Procedure) => (open: boolean) => setExpanded(open ? procedure : null);

  return (
    <Card className="identities" aria-label="Способы корпоративного входа">
      {!expanded && <IdentityOverview list={list} providers={client.providers} onSignInAgain={signInAgain} />}
      {justConfirmed && !expanded && !asking && <Banner icon={CheckGlyph}>{REAUTHENTICATED}</Banner>}
      <div className="identitiesProcedures" hidden={asking}>
        <div hidden={hides("link")}>
          <SsoLogin client={client} disabled={blocked} onComplete={list.confirmLinked} onOpenChange={follow("link")} />
        </div>
        {client.phoneEnabled && (
          <div hidden={hides("phone")}>
            <SsoPhoneAttachment client={client} userId={user.id} disabled={blocked} onOpenChange={follow("phone")} />
          </div>
        )}
        {corporateLogin && currentDevice?.device_id && (
          <div hidden={hides("confirm")}>
            <SsoReauthentication
              userId={user.id}
              deviceId={currentDevice.device_id}
              getAccessToken={account.getAccessToken}
              assertCurrent={account.assertCurrent}
              onComplete={saveConfirmation}
              onOpenChange={follow("confirm")}
              onRecoveryExit={signInAgain}
            />
          </div>
        )}
      </div>
    </Card>
  );
}
