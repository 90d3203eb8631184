import { useCallback, useState, type ReactNode } from "react";
import { apiGetServiceQueueAnalytics } from "../../core/endpoints/serviceQueues.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage, PageHead, PageSection } from "../../look/administration/AdminPage.tsx";
import { StatusPill } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Tabs } from "../../look/controls/Tabs.tsx";
import { countOf } from "../../look/plural.ts";
import type { DashboardPeriod, ServiceQueueAnalytics } from "../../records/clientService.ts";
import type { SpaceMember } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { useServerData } from "../../session/useServerData.ts";
import { FaceOf } from "../../spaces/members/FaceOf.tsx";
import { spaceMemberName } from "../../spaces/members/memberRules.ts";
import { useSpaceFacts } from "../../spaces/page/useSpaceFacts.ts";
import { ServiceKpiCard, ServiceQueueBars, ServiceSlaHealthBars, ServiceTrendChart } from "./charts.tsx";
import { dashboardPeriodOptions, formatWaitDuration, queueSlaCellText, type QueueFigures } from "./dashboardTexts.ts";
import "./dashboard.css";

export function ServiceQueueDashboard({ panel }: { panel: DetailsPanel<"space-service-dashboard"> }) {
  const { spaceId, returnTab = "bridges" } = panel;
  const { openDetailsPanel } = useApp().do.navigation;
  const [period, setPeriod] = useState<DashboardPeriod>("today");
  const { data, error, retry } = useServerData(
    useCallback(
      async (token: string) => ({ period, figures: await apiGetServiceQueueAnalytics(token, spaceId, period) }),
      [spaceId, period],
    ),
    "Не удалось загрузить дашборд",
  );
  // Those of the period before only bridge the wait: under a failure they would pass for this one's.
  const figures = error && data?.period !== period ? undefined : data?.figures;
  const { members } = useSpaceFacts(spaceId);
  const goBack = () => openDetailsPanel({ type: "space-details", spaceId, tab: returnTab });

  return (
    <AdminPage wide label="Дашборд контакт-центра" onEscape={goBack}>
      <PageHead
        title="Дашборд контакт-центра"
        subtitle="Очереди, SLA и загрузка команды"
        backLabel="Назад к контакт-центру"
        onBack={goBack}
      >
        <Tabs
          className="periodTabs"
          label="Период дашборда"
          options={dashboardPeriodOptions}
          value={period}
          onChange={setPeriod}
        />
      </PageHead>
      <div className="adminBody dashboard">
        {(error || !figures) && <SectionStatus waitingText="Загружаем дашборд..." error={error} onRetry={retry} />}
        {figures && <Figures figures={figures} members={members} />}
      </div>
    </AdminPage>
  );
}

function Figures({ figures, members }: { figures: ServiceQueueAnalytics; members: readonly SpaceMember[] }) {
  const { live, period_metrics, queues = [], volume_trend = [], sla_health, attention = [], agents = [] } = figures;
  /** The figures have only names. */
  function employee(name: string | undefined) {
    const [found, namesake] = members.filter((member) => spaceMemberName(member) === name);
    return name ? <Who name={name} user={namesake ? undefined : found?.user} /> : "Не назначено";
  }
  return (
    <>
      <dl className="keyFigures keyFigures-many">
        <ServiceKpiCard title="Открыто">{live.open_conversations}</ServiceKpiCard>
        <ServiceKpiCard title="Без ответственного">{live.unassigned_conversations}</ServiceKpiCard>
        <ServiceKpiCard title="SLA риск" hint="риск / нарушен">
          <b className={live.sla_at_risk_conversations > 0 ? "keyValue-warning" : undefined}>
            {live.sla_at_risk_conversations}
          </b>{" "}
          <span>/</span>{" "}
          <b className={live.sla_breached_conversations > 0 ? "keyValue-danger" : undefined}>
            {live.sla_breached_conversations}
          </b>
        </ServiceKpiCard>
        <ServiceKpiCard title="Самое долгое ожидание" hint={live.oldest_waiting_queue_title || "Нет ожидания"}>
          {formatWaitDuration(live.oldest_waiting_seconds)}
        </ServiceKpiCard>
        <ServiceKpiCard
          title="Решено за период"
          hint={countOf(period_metrics.new_requests, ["новое", "новых", "новых"])}
        >
          {period_metrics.resolved_requests}
        </ServiceKpiCard>
        <ServiceKpiCard title="Первый ответ" hint="медиана">
          {formatWaitDuration(period_metrics.median_first_response_seconds)}
        </ServiceKpiCard>
      </dl>
      <PageSection title="Нагрузка по очередям" hint="Текущая очередь и результаты за выбранный период.">
        <DataTable
          columns={["Очередь", "Открыто", "Без ответственного", "Ожидание", "SLA", "Решено", "Первый ответ"]}
          none="Очереди пока не настроены."
        >
          {queues.map((queue) => (
            <tr key={queue.queue_folder_id}>
              <th scope="row">{queue.queue_title}</th>
              <td>{queue.open_conversations}</td>
              <td>{queue.unassigned_conversations}</td>
              <td>{formatWaitDuration(queue.oldest_waiting_seconds)}</td>
              <td>
                <StatusPill state={slaState(queue)}>{queueSlaCellText(queue)}</StatusPill>
              </td>
              <td>{queue.resolved_requests}</td>
              <td>{formatWaitDuration(queue.median_first_response_seconds)}</td>
            </tr>
          ))}
        </DataTable>
      </PageSection>
      <div className="chartRow">
        <section className="card chartCard">
          <h3>
            <span className="series-first">Новые</span> и <span className="series-second">решенные</span>
          </h3>
          <ServiceTrendChart points={volume_trend} />
        </section>
        <section className="card chartCard">
          <h3>SLA здоровье</h3>
          <ServiceSlaHealthBars health={sla_health} />
        </section>
        <section className="card chartCard">
          <h3>Очереди сейчас</h3>
          <ServiceQueueBars queues={queues} />
        </section>
      </div>
      <PageSection title="Требуют внимания" hint="Сначала SLA нарушения, затем самые старые неназначенные обращения.">
        <DataTable
          columns={["Клиент", "Очередь", "Ожидание", "Ответственный", "Причина"]}
          texts={["Очередь", "Ответственный", "Причина"]}
          none="Нет обращений, требующих внимания."
        >
          {attention.map((chat) => (
            <tr key={chat.conversation_id}>
              <th scope="row">
                <Who name={chat.conversation_title || chat.conversation_id} />
              </th>
              <td className="dataText">{chat.queue_title}</td>
              <td>{formatWaitDuration(chat.waiting_seconds)}</td>
              <td className="dataText">{employee(chat.responsible_name)}</td>
              <td className="dataText">{chat.reason}</td>
            </tr>
          ))}
        </DataTable>
      </PageSection>
      <PageSection title="Загрузка команды" hint="Назначенные обращения сейчас и решенные за период.">
        <DataTable
          columns={["Сотрудник", "Открыто", "SLA риск", "Решено", "Первый ответ"]}
          none="Пока нет активной загрузки команды."
        >
          {agents.map((agent) => (
            <tr key={agent.responsible_user_id ?? ""}>
              <th scope="row">
                {agent.responsible_user_id ? employee(agent.responsible_name) : agent.responsible_name}
              </th>
              <td>{agent.open_assigned_conversations}</td>
              <td>
                {agent.sla_at_risk_conversations} / {agent.sla_breached_conversations}
              </td>
              <td>{agent.resolved_requests}</td>
              <td>{formatWaitDuration(agent.median_first_response_seconds)}</td>
            </tr>
          ))}
        </DataTable>
      </PageSection>
    </>
  );
}

interface DataTableProps {
  columns: readonly string[];
  /** Columns of words, which begin at the left. The first always does. */
  texts?: readonly string[];
  /** Stands in a table without rows. */
  none: string;
  children: readonly ReactNode[];
}

function DataTable({ columns, texts = [], none, children }: DataTableProps) {
  return (
    <div className="card dataTable" tabIndex={0} role="group" aria-label={columns[0]}>
      <table>
        <thead>
          <tr>
            {columns.map((column) => (
              <th key={column} scope="col" className={texts.includes(column) ? "dataText" : undefined}>
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {children.length > 0 ? (
            children
          ) : (
            <tr>
              <td colSpan={columns.length}>{none}</td>
            </tr>
          )}
        </tbody>
      </table>
    </div>
  );
}

function Who({ name, user }: { name: string; user?: SpaceMember["user"] }) {
  return (
    <span className="dataWho">
      <FaceOf name={name} user={user} />
      {name}
    </span>
  );
}

function slaState(queue: QueueFigures): "active" | "waiting" | "error" {
  if (queue.sla_breached_conversations > 0) return "error";
  return queue.sla_at_risk_conversations > 0 ? "waiting" : "active";
}
