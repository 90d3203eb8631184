import { Spinner } from "../../look/status/Spinner.tsx";
import "./gates.css";

export function AuthBootstrapScreen() {
  return (
    <main className="gate">
      <div className="gateCard gateCard-late" role="status" aria-live="polite" aria-busy>
        <span className="gateMark">
          <Spinner />
        </span>
        <h1>Восстанавливаем сессию…</h1>
        <p>Проверяем вход перед запуском Велмо.</p>
      </div>
    </main>
  );
}
