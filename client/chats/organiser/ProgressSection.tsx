import { askToConfirm } from "../../look/overlays/questions.tsx";
import { useApp } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { eventStatLabel, orderEventStats } from "./eventRunRules.ts";
import { ActionButton, type DeskProps, OrganiserSection } from "./OrganiserSection.tsx";

export function ProgressSection({ desk, state }: DeskProps) {
  const app = useApp();
  const { run } = state;
  const stats = orderEventStats(run?.stats);

  async function askToDelete() {
    const title = "Удалить мероприятие и связанные данные?";
    if (await askToConfirm({ title, confirmLabel: "Удалить", danger: true, signal: loginSignal(app) })) {
      await desk.delete();
    }
  }

  const actions = run && (
    <>
      {run.status === "running" && (
        <ActionButton state={state} onClick={() => void desk.changeCourse(run.paused ? "resume" : "pause")}>
          {run.paused ? "Продолжить" : "Пауза"}
        </ActionButton>
      )}
      {run.status !== "cancelled" && (
        <ActionButton state={state} onClick={() => void desk.changeCourse("cancel")}>
          Отменить
        </ActionButton>
      )}
      <ActionButton state={state} action="export" busyLabel="Выгрузка..." onClick={() => void desk.export()}>
        Экспорт
      </ActionButton>
      <ActionButton
        state={state}
        action="delete"
        busyLabel="Удаление..."
        variant="danger"
        onClick={() => void askToDelete()}
      >
        Удалить
      </ActionButton>
    </>
  );

  return (
    <OrganiserSection title="Прогресс" actions={actions}>
      {stats.length === 0 ? (
        <p>Пока нет статистики.</p>
      ) : (
        <dl className="organiserStats">
          {stats.map(([key, value]) => (
            <div key={key}>
              <dt>{eventStatLabel(key)}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
    </OrganiserSection>
  );
}
