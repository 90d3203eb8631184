import { expect, test } from "vitest";
import { eventStatLabel, orderEventStats, reasonsAgainstStart, workflowOfStoredGraph } from "./eventRunRules.ts";

test("old and new keys share a tile, and unknown keys come last", () => {
  const stats = { sms_sent: 1, invited: 9, bounced: 2, recipients_invited: 7, recipients_total: 10 };
  expect(orderEventStats(stats).map(([key, value]) => `${eventStatLabel(key)} ${value}`)).toEqual([
    "Всего 10",
    "Приглашено 9",
    "bounced 2",
    "sms sent 1",
  ]);
});

test("a stored graph with errors and a recipient that failed its check keep a run from starting", () => {
  const nodes = [{ id: "1", type: "invite", label: "Приглашение" }];
  const workflow = workflowOfStoredGraph({ nodes, validation: { errors: ["Нет даты"] } });
  const recipients = [{ id: "a" }, { id: "b", resolution_status: "validation_failed" }];
  expect(reasonsAgainstStart({ id: "run", status: "draft" }, workflow, recipients)).toEqual([
    "Соберите workflow без ошибок",
    "Исправьте ошибки workflow: 1",
    "Разберите нераспознанных участников: 1",
  ]);
});
