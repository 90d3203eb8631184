import { Button } from "../../look/controls/Button.tsx";
import { ArrowUpRightGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { AuthBootstrapScreen } from "../gates/AuthBootstrapScreen.tsx";
import { LEGAL_DOCUMENTS } from "./legalDocuments.ts";
import { termsState } from "./termsState.ts";
import "../gates/gates.css";
import "./TermsGate.css";

export function TermsGate() {
  const { terms, leaving } = useApp().do;
  const { termsPolicy, termsPolicyLoading, termsAccepting, termsError, termsRetryWhileOffline } = useSlice(
    termsState,
    (state) => state,
  );
  const loggingOut = useSlice(statusLine, (line) => line.busy);
  if (!termsPolicy && !termsError && !termsRetryWhileOffline) return <AuthBootstrapScreen />;

  return (
    <main className="gate canvas">
      <div className="gateCard" aria-busy={termsPolicyLoading}>
        <span className="gateMark" aria-hidden>
          В
        </span>
        <h1>Условия использования</h1>
        <p>Перед продолжением ознакомьтесь с правилами Велмо и подтвердите согласие с текущей редакцией.</p>
        {termsPolicy && (
          <nav className="termsDocuments" aria-label="Правовые документы">
            {LEGAL_DOCUMENTS.filter(({ field }) => termsPolicy[field]).map(({ field, title, Icon }) => (
              <a key={field} className="listRow" href={termsPolicy[field]} target="_blank" rel="noreferrer">
                <Icon />
                <span>{title}</span>
                <ArrowUpRightGlyph size="small" />
              </a>
            ))}
          </nav>
        )}
        {termsError && <Banner variant="danger">{termsError}</Banner>}
        <div className="gateActions">
          <Button
            variant="primary"
            size="large"
            busy={termsAccepting}
            disabled={!termsPolicy || termsPolicyLoading || loggingOut}
            onClick={terms.acceptTerms}
          >
            {termsAccepting ? "Подтверждаем..." : "Принять и продолжить"}
          </Button>
          {!termsPolicy && !termsPolicyLoading && (
            <Button size="large" disabled={loggingOut} onClick={terms.loadTermsPolicy}>
              Повторить
            </Button>
          )}
          <Button variant="quiet" size="large" disabled={termsAccepting || loggingOut} onClick={leaving.leaveAccount}>
            {loggingOut ? "Выходим…" : "Выйти из аккаунта"}
          </Button>
        </div>
      </div>
    </main>
  );
}
