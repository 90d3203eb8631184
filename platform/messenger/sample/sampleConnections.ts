import type { OAuthConnectionDetails } from "../../../client/records/account.ts";
import { timeText } from "../timeText.ts";
import { PEOPLE, sampleId } from "./facts.ts";

const HOUR = 3_600_000;

/** Made-up accounts of outside services, by user: nothing can be connected to this server for real. */
export function sampleConnections(now: number): Map<string, OAuthConnectionDetails[]> {
  const grant = (tool: string) => ({
    grant_id: sampleId(`grant ${tool}`),
    virtual_user_title: PEOPLE.vera.name,
    tool_title: tool,
    status: "active",
  });
  const calendar = {
    id: sampleId("connection calendar"),
    provider: "yandex-calendar",
    account_id: "p.orlov@bank.example",
    account_label: "Рабочий календарь",
    status: "active",
    last_used_at: timeText(now - 2 * HOUR),
    usage: [grant("Подбор времени для встреч")],
  };
  const sales = {
    id: sampleId("connection sales"),
    provider: "bitrix24",
    account_id: "crm.bank.example",
    account_label: "Сделки розницы",
    status: "active",
    usage: [],
  };
  return new Map([[PEOPLE.pavel.id, [calendar, sales]]]);
}
