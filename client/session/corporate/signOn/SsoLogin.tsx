import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { minutesAndSeconds } from "../../../core/dates/durationTexts.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { ArrowUpRightGlyph, BuildingGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { HandshakePanel, HandshakeProgress } from "../../handshake/HandshakePanel.tsx";
import { useSecondsUntil } from "../../signIn/useSecondsUntil.ts";
import type { SsoClient } from "../client/ssoClient.ts";
import { createSsoFlow } from "./ssoFlow.ts";
import { describeSsoPhase, ssoChoiceHint, SSO_LABELS } from "./ssoLoginTexts.ts";
import { SsoProviderList } from "./SsoProviderList.tsx";

export interface SsoLoginProps<Result> {
  client: SsoClient<Result>;
  /** Another function starts the flow afresh. When it fails, the user can hand over the same result again. */
  onComplete(result: Result): unknown;
  onOpenChange?(open: boolean): void;
  /** The only way on after a confirmation whose answer was lost. */
  onRecoveryExit?(): void;
  disabled?: boolean;
  standalone?: boolean;
  entryVariant?: "primary" | "secondary";
  backLabel?: string;
}

/** Signs in, links or confirms, as the client's purpose says. */
export function SsoLogin<Result>(props: SsoLoginProps<Result>) {
  const { client, onComplete, onRecoveryExit, disabled, entryVariant, backLabel } = props;
  const flow = useMemo(() => createSsoFlow(client, onComplete), [client, onComplete]);
  const { open, phase, transaction, saving, error, notice } = useStore(flow.store);
  useEffect(() => flow.reset, [flow]);

  const labels = SSO_LABELS[client.purpose];
  const busy = saving || phase === "starting" || phase === "exchange";
  const exit = phase === "recovery" ? onRecoveryExit : undefined;

  return (
    <HandshakePanel
      label="Корпоративный вход"
      heading={labels.heading}
      open={open}
      onOpenChange={props.onOpenChange}
      step={phase}
      busy={busy}
      standalone={props.standalone}
      entry={
        <Button
          variant={entryVariant === "primary" ? "primary" : undefined}
          icon={BuildingGlyph}
          disabled={disabled}
          onClick={flow.open}
        >
          {labels.entry}
        </Button>
      }
    >
      <p className="handshakeText">{describeSsoPhase(phase)}</p>
      {phase === "choose" && (
        <>
          <SsoProviderList client={client} disabled={disabled} onChoose={flow.choose} />
          <p className="handshakeHint">{ssoChoiceHint(client.purpose, client.required)}</p>
        </>
      )}
      {busy && (
        <HandshakeProgress>{phase === "starting" ? "Открываем страницу входа…" : "Завершаем вход…"}</HandshakeProgress>
      )}
      {phase === "waiting" && transaction && <Countdown expiresAt={transaction.expires_at} />}
      {notice && <Banner variant="warning">{notice}</Banner>}
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="handshakeActions">
        {phase === "waiting" && (
          <Button icon={ArrowUpRightGlyph} onClick={flow.reopenProvider}>
            Открыть окно входа
          </Button>
        )}
        {phase === "failed" && (
          <Button variant="primary" onClick={flow.reset}>
            Начать заново
          </Button>
        )}
        {phase === "save" && (
          <Button variant="primary" disabled={saving} onClick={flow.save}>
            {labels.saveAgain}
          </Button>
        )}
        <Button variant={exit ? "primary" : "quiet"} disabled={saving} onClick={exit ?? flow.close}>
          {exit ? "Выйти и войти заново" : (backLabel ?? labels.back)}
        </Button>
      </div>
    </HandshakePanel>
  );
}

/** A timer, not a status: a screen reader would read a status out every second. */
function Countdown({ expiresAt }: { expiresAt: string }) {
  const seconds = useSecondsUntil(Date.parse(expiresAt));
  return (
    <p className="handshakeProgress" role="timer">
      <Spinner />
      Ожидаем подтверждения · {minutesAndSeconds(seconds)}
    </p>
  );
}
