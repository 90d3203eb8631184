import { useState } from "react";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage, PageHead } from "../../look/administration/AdminPage.tsx";
import { StatusPill } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { classNames } from "../../look/classNames.ts";
import type { SpaceTelephony } from "../../records/telephony.ts";
import { useApp } from "../../runtime/context.ts";
import { useLazySectionLoad } from "../../spaces/page/useLazySectionLoad.ts";
import { useSpaceFacts, type SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";
import { loadSpaceTelephonySection } from "../../spaces/spaceLoading.ts";
import { AccountsSection } from "./AccountsSection.tsx";
import { BindingsSection, ExtensionsSection } from "./inboundSections.tsx";
import { IntegrationSection } from "./IntegrationSection.tsx";
import { NewCallSection } from "./NewCallSection.tsx";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { TrunksSection } from "./TrunksSection.tsx";
import { useRegistrations } from "./useRegistrations.ts";
import "./telephony.css";

export function SpaceTelephonySettingsPage({ panel }: { panel: DetailsPanel<"space-telephony"> }) {
  const app = useApp();
  const facts = useSpaceFacts(panel.spaceId);
  const { space, roster, snapshot } = facts;
  const settings = snapshot?.telephony?.settings;
  const lead = settings?.enabled
    ? `${settings.provider || "ВАТС"} · ${settings.sip_domain || "домен не задан"}`
    : "Подключите ВАТС, задайте SIP-домен и настройте SIP-регистрации.";
  return (
    <AdminPage label="Телефония (SIP)">
      <PageHead
        title="Телефония (SIP)"
        subtitle={`Пространство: ${space.title}`}
        backLabel="Назад к настройкам пространства"
        onBack={() => app.do.navigation.openDetailsPanel({ type: "space-details", spaceId: panel.spaceId })}
      >
        {snapshot?.telephony && <p className="telephonyLead">{lead}</p>}
      </PageHead>
      <div className="adminBody">
        {roster.loaded ? (
          <Telephony {...facts} />
        ) : (
          <SectionStatus
            waitingText="Загрузка пространства…"
            error={roster.error}
            retryLabel="Повторить загрузку"
            onRetry={roster.retry}
          />
        )}
      </div>
    </AdminPage>
  );
}

function Telephony(facts: SpaceFacts) {
  const { error, retry } = useLazySectionLoad(
    loadSpaceTelephonySection,
    facts.spaceId,
    "Не удалось открыть настройки телефонии",
  );
  const telephony = facts.snapshot?.telephony;
  return (
    <>
      {(error || !telephony) && (
        <SectionStatus
          waitingText="Загружаем телефонию…"
          error={error}
          retryLabel="Повторить загрузку телефонии"
          onRetry={retry}
        />
      )}
      {telephony && <Sections {...facts} telephony={telephony} />}
    </>
  );
}

function Sections(facts: TelephonyFacts) {
  const registrations = useRegistrations(facts.spaceId);
  const [editedId, setEditedId] = useState("");
  const edited = facts.telephony.sip_accounts?.find(({ id }) => id === editedId);
  return (
    <>
      <Summary {...facts.telephony} />
      {facts.isManager && (
        <>
          <IntegrationSection facts={facts} isLeading={!edited} />
          <TrunksSection {...facts} />
          <AccountsSection facts={facts} registrations={registrations} edited={edited} onEdit={setEditedId} />
          <ExtensionsSection {...facts} />
          <BindingsSection {...facts} />
        </>
      )}
      <NewCallSection facts={facts} now={registrations.now} />
    </>
  );
}

function Summary({ settings, sip_accounts, sip_trunks, bindings, velmo_extensions }: SpaceTelephony) {
  const counts = [
    ["SIP-аккаунты", sip_accounts],
    ["SIP-транки", sip_trunks],
    ["Привязки", bindings],
    ["Добавочные", velmo_extensions],
  ] as const;
  return (
    <section aria-label="Сводка по телефонии">
      <dl className="keyFigures telephonyFigures">
        <div className="card keyFigure">
          <dt>Статус</dt>
          <dd className="keyValue">
            <StatusPill bare state={settings?.enabled ? "active" : undefined}>
              {settings?.enabled ? "Активна" : "Выключена"}
            </StatusPill>
          </dd>
        </div>
        {counts.map(([label, entries = []]) => (
          <div key={label} className={classNames("card keyFigure", entries.length === 0 && "telephonyFigure-none")}>
            <dt>{label}</dt>
            <dd className="keyValue">{entries.length}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
