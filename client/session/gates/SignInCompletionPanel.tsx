import { Button } from "../../look/controls/Button.tsx";
import { RefreshGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { SignInCompletion } from "../sessionState.ts";
import "./gates.css";

export function SignInCompletionPanel({ completion: { pending, error } }: { completion: SignInCompletion }) {
  const { session, leaving } = useApp().do;
  const busy = useSlice(statusLine, (line) => line.busy);
  return (
    <main className="gate canvas">
      <div className="gateCard">
        <span className="gateMark">{pending ? <Spinner /> : <RefreshGlyph />}</span>
        <h1>Завершаем вход</h1>
        <p role="status">
          {pending
            ? "Подключаем устройство и загружаем профиль…"
            : "Вход сохранён. Повторите попытку, чтобы продолжить."}
        </p>
        {error && <Banner variant="danger">{error}</Banner>}
        {!pending && (
          <div className="gateActions">
            <Button variant="primary" size="large" disabled={busy} onClick={session.retrySignInCompletion}>
              Повторить попытку
            </Button>
            <Button variant="quiet" size="large" disabled={busy} onClick={leaving.leaveAccount}>
              Выйти из аккаунта
            </Button>
          </div>
        )}
      </div>
    </main>
  );
}
