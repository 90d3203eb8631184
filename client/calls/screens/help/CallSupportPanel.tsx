import { useEffect, useState } from "react";
import { probeCallConfig } from "../../../core/calls/callConfig.ts";
import { diagnosticsPolicyReader } from "../../../core/calls/diagnosticsBinding.ts";
import { clientKind } from "../../../core/desktop/bridge.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { SelectField } from "../../../look/controls/Field.tsx";
import { AlertGlyph, CheckGlyph, MinusGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { Spinner } from "../../../look/status/Spinner.tsx";
import { callDiagnosticsSender } from "../../engine/diagnostics/outbox/delivery.ts";
import { callProblemLabels, connectivityOutcomeLabels } from "../../engine/help/callHelpLabels.ts";
import { connectivityRouteLabels } from "../../engine/help/callHelpLabels.ts";
import { sendCallProblemReport, sendConnectivityCheckReport } from "../../engine/help/callHelpReports.ts";
import type { RecentCall, ReportChannel } from "../../engine/help/callHelpReports.ts";
import { runConnectivityCheck, type RouteResult } from "../../engine/help/connectivityCheck.ts";
import { dedupeByKindAndId } from "../../engine/help/dedupeByKindAndId.ts";
import "./CallSupportPanel.css";

interface CallSupportPanelProps {
  accessToken: string;
  recentCalls: readonly RecentCall[];
  callActive: boolean;
}

const SEND_TEXTS = {
  idle: "Отправить отчёт",
  failed: "Отправить отчёт",
  sending: "Сохраняем…",
  saved: "Отчёт сохранён",
};
const OUTCOME_GLYPHS = { reachable: CheckGlyph, failed: AlertGlyph, unavailable: MinusGlyph };

const keyOf = ({ kind, id }: RecentCall) => `${kind}:${id}`;

/** Lives within one account: it is mounted in the signed-in shell only. */
export function CallSupportPanel({ accessToken, recentCalls, callActive }: CallSupportPanelProps) {
  const entries = dedupeByKindAndId(recentCalls);
  const [selectedKey, setSelectedKey] = useState("");
  const [issue, setIssue] = useState("");
  const [report, setReport] = useState<keyof typeof SEND_TEXTS>("idle");
  const [check, setCheck] = useState<AbortController | null>(null);
  const [results, setResults] = useState<readonly RouteResult[]>([]);
  const selected = entries.find((entry) => keyOf(entry) === selectedKey) ?? entries[0];
  const isBusy = check !== null || report === "sending";

  // A newer call must not take the place of the one that the user is looking at.
  if (selected && !selectedKey) setSelectedKey(keyOf(selected));
  if (callActive && check) setCheck(null);
  useEffect(() => () => check?.abort(), [check]);

  function choose(set: (value: string) => void, value: string) {
    set(value);
    setReport("idle");
  }

  async function sendReport(call: RecentCall) {
    setReport("sending");
    try {
      await sendCallProblemReport(call, issue, reportChannel());
      setReport("saved");
    } catch (error) {
      console.warn("[call-help] the report was not saved", error);
      setReport("failed");
    }
  }

  async function checkNetwork() {
    const running = new AbortController();
    const { signal } = running;
    setCheck(running);
    setResults([]);
    const found = await runConnectivityCheck({
      signal,
      config: async () => (await probeCallConfig(accessToken, signal)).config,
      peer: (configuration) => new RTCPeerConnection(configuration),
      progress: (result) => setResults((known) => [...known, result]),
    });
    if (signal.aborted) return;
    setCheck(null);
    if (!selected) return;
    await sendConnectivityCheckReport(selected, found, reportChannel()).catch((error: unknown) =>
      console.debug("[call-help] the results of the check were not saved", error),
    );
  }

  return (
    <section className="callHelp" aria-label="Помощь со звонками">
      {selected ? (
        <>
          <p>Выберите звонок и проблему, затем отправьте отчёт.</p>
          <SelectField
            label="Звонок"
            value={keyOf(selected)}
            disabled={isBusy}
            onChange={({ target }) => choose(setSelectedKey, target.value)}
          >
            <option value="" disabled>
              Выберите звонок
            </option>
            {entries.map((entry) => (
              <option key={keyOf(entry)} value={keyOf(entry)}>
                {entry.title}
              </option>
            ))}
          </SelectField>
          <SelectField
            label="Что произошло?"
            value={issue}
            disabled={isBusy}
            onChange={({ target }) => choose(setIssue, target.value)}
          >
            <option value="" disabled>
              Выберите проблему
            </option>
            {Object.entries(callProblemLabels).map(([problem, label]) => (
              <option key={problem} value={problem}>
                {label}
              </option>
            ))}
          </SelectField>
          <Button
            variant="primary"
            busy={report === "sending"}
            disabled={!issue || isBusy || report === "saved"}
            onClick={() => void sendReport(selected)}
          >
            {SEND_TEXTS[report]}
          </Button>
          {report === "saved" && (
            <Banner icon={CheckGlyph}>Спасибо! Отчёт сохранён и будет отправлен при наличии связи.</Banner>
          )}
          {report === "failed" && (
            <Banner variant="danger">Не удалось сохранить отчёт. Проверьте связь и попробуйте ещё раз.</Banner>
          )}
          <small>Запись разговора не передаётся.</small>
        </>
      ) : (
        <p>Недавних звонков пока нет. Можно проверить текущую сеть.</p>
      )}

      <hgroup>
        <h3>Проверка сети · необязательно</h3>
        <p>
          Проверяет соединение сейчас, а не во время звонка. Для отправки отчёта не нужна. Микрофон и камера не
          включаются.
        </p>
      </hgroup>
      <Button
        disabled={callActive || report === "sending"}
        onClick={() => (check ? setCheck(null) : void checkNetwork())}
      >
        {check && <Spinner />}
        {check ? "Остановить проверку" : "Проверить соединение сейчас"}
      </Button>
      {callActive && <small>Проверка доступна после завершения звонка.</small>}
      <ul aria-live="polite">
        {results.map(({ route, outcome }) => {
          const Mark = OUTCOME_GLYPHS[outcome];
          return (
            <li key={route} data-outcome={outcome}>
              <Mark size="small" />
              {connectivityRouteLabels[route]}: {connectivityOutcomeLabels[outcome]}
            </li>
          );
        })}
      </ul>
      {results.length > 0 && (
        <small>Проверена доступность маршрутов. Передача и слышимость звука этой проверкой не подтверждаются.</small>
      )}
    </section>
  );
}

function reportChannel(): ReportChannel {
  return { platform: clientKind(), readPolicy: diagnosticsPolicyReader(), send: callDiagnosticsSender() };
}
