import { useState } from "react";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu, StatusPill } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { LockGlyph, PencilGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { VirtualUser } from "../../records/agent.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { SpaceTab } from "../page/SpaceTab.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";
import { SkillsSection } from "../skills/SkillsSection.tsx";
import {
  agentLifecycleLabel,
  agentVisibilityLabel,
  effectiveLifecycleStatus,
  virtualUserDisplayName,
} from "./agentLabels.ts";
import { loadSpaceAgentsSection } from "./agentLoading.ts";
import { canManageAgent, shownAgents } from "./agentRows.ts";
import { spaceAgents } from "./agentState.ts";
import { FaceOf } from "../members/FaceOf.tsx";
import { ToolServersSection } from "./ToolServersSection.tsx";

const PILL_STATES = { active: "active", disabled: undefined, setup_failed: "error" } as const;

export const agentsTab: SpaceTab = {
  id: "virtual",
  label: "ИИ-Агенты",
  Count: AgentCount,
  load: {
    run: loadSpaceAgentsSection,
    waitingText: "Загрузка ИИ-агентов…",
    retryLabel: "Повторить загрузку ИИ-агентов",
    isHeld: (app, spaceId) => app.slice(spaceAgents).get().bySpace.has(spaceId),
  },
  Section: AgentsTab,
};

function AgentCount({ spaceId }: SpaceFacts) {
  return useSlice(spaceAgents, ({ bySpace }) => bySpace.get(spaceId)?.virtualUsers.length ?? "…");
}

function AgentsTab(facts: SpaceFacts) {
  const { spaceId, busy, isManager } = facts;
  const { openDetailsPanel } = useApp().do.navigation;
  const agents = useSlice(spaceAgents, ({ bySpace }) => bySpace.get(spaceId));
  const [query, setQuery] = useState("");
  if (!agents) return null;
  const { virtualUsers, capabilities } = agents;
  const shown = shownAgents(virtualUsers, query);

  return (
    <>
      <PageSection
        title="Виртуальные сотрудники / ИИ-агенты"
        action={
          <Button
            icon={PlusGlyph}
            disabled={busy}
            onClick={() => openDetailsPanel({ type: "space-ai-agent-editor", spaceId })}
          >
            Создать ИИ-агента
          </Button>
        }
      >
        <div className="card recordCard">
          <SearchField label="Поиск AI-агентов" placeholder="Название или статус" value={query} onChange={setQuery} />
          {shown.length > 0 ? (
            <ul>
              {shown.map((agent) => (
                <AgentRow key={agent.virtual_user.user_id} agent={agent} facts={facts} />
              ))}
            </ul>
          ) : (
            <EmptyState
              title={virtualUsers.length > 0 ? "Ничего не найдено." : "В этом пространстве пока нет AI-агентов."}
            />
          )}
        </div>
      </PageSection>
      {isManager && <SkillsSection spaceId={spaceId} skills={capabilities.skills} busy={busy} />}
      {isManager && <ToolServersSection spaceId={spaceId} servers={capabilities.mcp_servers} busy={busy} />}
    </>
  );
}

function AgentRow({ agent, facts }: { agent: VirtualUser; facts: SpaceFacts }) {
  const { navigation, spaceActions } = useApp().do;
  const { spaceId, busy } = facts;
  const { user, user_id: userId, visibility_mode, last_controller_status_hint: hint } = agent.virtual_user;
  const name = virtualUserDisplayName(agent);
  const status = effectiveLifecycleStatus(agent);
  return (
    <RecordRow
      picture={<FaceOf name={name} user={user} />}
      title={name}
      lines={
        <small>
          {agentVisibilityLabel(visibility_mode) || "AI-агент"}
          {" · "}
          <StatusPill bare state={PILL_STATES[status]}>
            {agentLifecycleLabel(status)}
          </StatusPill>
          {hint === "setup_failed" && hint !== status && ` · ${agentLifecycleLabel(hint)}`}
        </small>
      }
      fact={
        visibility_mode === "private" && (
          <Chip icon={LockGlyph}>Доступ: {agent.discoverable_by_user_ids?.length || 1}</Chip>
        )
      }
      disabled={busy}
      onOpen={() => void spaceActions.openChatFromSpace(userId, "virtual")}
    >
      {canManageAgent(agent, facts) && (
        <RowMenu label={`Действия AI-агента ${name}`} disabled={busy}>
          <MenuItem
            icon={PencilGlyph}
            onSelect={() => navigation.openDetailsPanel({ type: "space-ai-agent-editor", spaceId, userId })}
          >
            Редактировать
          </MenuItem>
        </RowMenu>
      )}
    </RecordRow>
  );
}
