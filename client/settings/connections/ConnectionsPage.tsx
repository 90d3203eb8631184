import { useEffect, useState } from "react";
import { formatDateTime } from "../../core/dates/shortDateRules.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { ChevronDownGlyph, LinkGlyph, SparkleGlyph } from "../../look/icons/glyphs.ts";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Skeleton } from "../../look/status/Skeleton.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { OAuthConnectionDetails, OAuthGrant } from "../../records/account.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { RowsLoading } from "../page/RowsLoading.tsx";
import { SettingsSection } from "../page/SettingsSection.tsx";
import { connectionList } from "./connectionList.ts";
import { describeOAuthConnectionUsage, isRevoked, oauthProviderGlyph, oauthProviderLabel } from "./connectionTexts.ts";
import "./ConnectionsPage.css";

export function ConnectionsPage() {
  const { settings } = useApp().do;
  const { items, loading, error } = useSlice(connectionList, (list) => list);
  const [expandedId, setExpandedId] = useState("");
  return (
    <SettingsSection
      list
      title="Подключённые аккаунты"
      hint="OAuth-подключения, которыми пользуются ваши агенты и инструменты."
    >
      {error && <RetryBanner onRetry={() => void settings.loadOAuthConnections()}>{error}</RetryBanner>}
      {loading && !items && <RowsLoading text="Загружаем подключения..." />}
      {!error && items?.length === 0 && <EmptyState icon={LinkGlyph} title="Пока нет подключённых OAuth-аккаунтов." />}
      {items?.map((connection) => {
        const expanded = connection.id === expandedId;
        return (
          <div key={connection.id} className="connection" data-revoked={isRevoked(connection) || undefined}>
            <Summary
              connection={connection}
              expanded={expanded}
              onPress={() => setExpandedId(expanded ? "" : connection.id)}
            />
            {connection.last_error && <p className="connectionError">{connection.last_error}</p>}
            {expanded && <Details connection={connection} onRevoked={() => setExpandedId("")} />}
          </div>
        );
      })}
    </SettingsSection>
  );
}

interface OfConnection {
  connection: OAuthConnectionDetails;
}

function Summary({ connection, expanded, onPress }: OfConnection & { expanded: boolean; onPress: () => void }) {
  const provider = oauthProviderLabel(connection.provider);
  return (
    <ListRow
      aria-expanded={expanded}
      start={
        <span className="listRowIcon connectionGlyph" aria-hidden>
          {oauthProviderGlyph(connection.provider)}
        </span>
      }
      title={connection.account_label || provider}
      subtitle={connection.account_id ? `${provider} · ${connection.account_id}` : provider}
      end={
        <>
          {describeOAuthConnectionUsage(connection)}
          <ChevronDownGlyph size="small" />
        </>
      }
      onClick={onPress}
    />
  );
}

function Details({ connection, onRevoked }: OfConnection & { onRevoked: () => void }) {
  const app = useApp();
  const revoking = useSlice(connectionList, (list) => list.revokingId === connection.id);
  const hasFailed = useSlice(connectionList, (list) => list.error !== "");
  const { error, run } = useFormRequest("Не удалось отключить аккаунт.");
  const { usage, last_used_at } = connection;
  const revoked = isRevoked(connection);
  // Also after a reload of the list, which brings the connection without its agents.
  useEffect(() => {
    if (!connection.usage) void app.do.settings.loadOAuthConnectionUsage(connection.id);
  }, [app, connection]);

  async function revoke() {
    if (await app.do.settings.revokeOAuthConnection(connection)) onRevoked();
  }

  const actionText = revoking ? "Отключаем..." : "Отключить везде";
  return (
    <div className="connectionDetails">
      <p>Последнее использование: {formatDateTime(last_used_at) || "ещё не использовалось"}</p>
      {!usage && !hasFailed && <Skeleton className="connectionGrant" />}
      {usage?.length === 0 && <p>Нет активных привязок к агентам.</p>}
      {usage?.map((grant) => (
        <Grant key={grant.grant_id} grant={grant} />
      ))}
      <Button variant="danger" size="small" busy={revoking} disabled={revoked} onClick={() => void run(revoke)}>
        {revoked ? "Уже отключено" : actionText}
      </Button>
      {error && <FieldError>{error}</FieldError>}
    </div>
  );
}

function Grant({ grant }: { grant: OAuthGrant }) {
  const tool = grant.tool_title || grant.mcp_server_title || "Подключение агента";
  return (
    <ListRow
      className="connectionGrant"
      start={<SparkleGlyph size="small" />}
      title={grant.virtual_user_title || "AI Agent"}
      subtitle={`${tool} · ${isRevoked(grant) ? "отключено" : "активно"}`}
    />
  );
}
