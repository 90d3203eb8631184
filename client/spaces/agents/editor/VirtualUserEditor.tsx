import { Activity, useEffect, useRef, useState } from "react";
import { apiCreateVirtualUser, apiUpdateVirtualUser } from "../../../core/endpoints/agents.ts";
import { useTyped } from "../../../frame/forms/useTyped.ts";
import type { DetailsPanel } from "../../../frame/navigation/navigationState.ts";
import { AdminPage, PageHead } from "../../../look/administration/AdminPage.tsx";
import { Switch } from "../../../look/controls/Choice.tsx";
import type { VirtualUser } from "../../../records/agent.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentLogin } from "../../../session/login.ts";
import { virtualUserDisplayName } from "../agentLabels.ts";
import { canManageAgent } from "../agentRows.ts";
import { BACK_TO_SPACE, EditorFrame, SaveBar, type EditorProps } from "../EditorFrame.tsx";
import { FaceOf } from "../../members/FaceOf.tsx";
import { useProposal } from "../useProposal.ts";
import { useSave } from "../useSave.ts";
import { AccessChoice } from "./AccessChoice.tsx";
import {
  gatesOf,
  isBot,
  isValidBotName,
  loadVirtualUserIntoForm,
  offeredControllers,
  virtualUserInput,
  withinGates,
  type AgentForm,
} from "./agentForm.ts";
import { BehaviourSwitches, IdentityRows, ModelRows } from "./AgentSettings.tsx";
import { BotConnection, BotSettings, type TelegramBotConnection } from "./BotSettings.tsx";
import { CapabilityChoices } from "./CapabilityChoices.tsx";
import { IntegrationBlocks } from "./IntegrationBlocks.tsx";
import { withToolEdits, type ToolAttachmentForm, type ToolEdits } from "./integrations.ts";
import { suggestAgentContent } from "./suggestAgentContent.ts";
import { VirtualUserMarkdownField } from "./VirtualUserMarkdownField.tsx";

const TEXT_FIELDS = {
  prompt: { title: "Инструкция", rows: 10, placeholder: "Опишите роль и правила поведения агента" },
  greetingMessage: {
    title: "Приветственное сообщение",
    rows: 4,
    placeholder: "Необязательно. Агент отправит это сообщение при старте 1:1 чата и при добавлении в группу.",
    isSpeech: true,
  },
};
type TextName = keyof typeof TEXT_FIELDS;

type TypedAgent = AgentForm & { toolEdits: ToolEdits; toolTokens: ToolEdits };

const STATUS_TEXTS = { active: "Включен", disabled: "Выключен", setup_failed: "Ошибка настройки" };

export function VirtualUserEditor({ panel }: { panel: DetailsPanel<"space-ai-agent-editor"> }) {
  const { userId } = panel;
  return (
    <EditorFrame
      panel={panel}
      label="AI-агент"
      find={userId ? ({ virtualUsers }) => virtualUsers.find((one) => one.virtual_user.user_id === userId) : undefined}
      Editor={AgentEditor}
    />
  );
}

function AgentEditor({ facts, agents, edited: agent, onBack }: EditorProps<VirtualUser>) {
  const app = useApp();
  const { spaceId } = facts;
  const { capabilities } = agents;
  const formName = `agent:${spaceId}:${agent?.virtual_user.user_id ?? ""}`;
  const draft = useTyped<TypedAgent>(formName, "bitrixClientSecret", "toolTokens");
  const { typed, type } = draft;
  const { saving, error, refusalAt, save } = useSave(spaceId);
  const { toolEdits = {}, toolTokens = {} } = typed;
  const [connection, setConnection] = useState<TelegramBotConnection | null>(null);
  const { expanded, setExpanded, card } = useExpandedField();

  const stored = loadVirtualUserIntoForm(agent, capabilities);
  const toolForms = withToolEdits(withToolEdits(stored.toolForms, toolEdits), toolTokens);
  const own: AgentForm = { ...stored, ...typed, toolForms };
  const controllers = offeredControllers(agents.agentControllers);
  const allows = gatesOf(controllers, own.controllerKey);
  const canManage = !agent || canManageAgent(agent, facts);
  const locked = saving || !canManage;
  const proposal = useProposal({
    title: own.title,
    own: { prompt: own.prompt, greetingMessage: own.greetingMessage },
    enabled: !locked && !isBot(own),
    propose: (title) => suggestAgentContent(currentLogin(app)?.accessToken ?? "", spaceId, title),
  });
  const form = withinGates(isBot(own) ? own : { ...own, ...proposal.texts }, allows);
  const parts = { form, edit: type, locked, refusalAt };
  const named = connection?.bot ?? agent;
  const heading = form.title.trim() || (named ? virtualUserDisplayName(named) : "Новый AI-агент");
  const isComplete = form.title.trim() !== "" && (!isBot(form) || isValidBotName(form.telegramUsername));

  function editTool(id: string, fields: Partial<ToolAttachmentForm>) {
    const part = "token" in fields ? "toolTokens" : "toolEdits";
    type({ [part]: { ...typed[part], [id]: { ...typed[part]?.[id], ...fields } } });
  }

  function close() {
    draft.forget();
    onBack();
  }

  function submitVirtualUser() {
    const input = virtualUserInput(form, capabilities, allows);
    if (agent) {
      return save({
        request: (token) => apiUpdateVirtualUser(token, agent.virtual_user.user_id, input),
        savedText: "AI Agent обновлён.",
        failureText: "Не удалось обновить AI Agent",
        staleText: "Агент сохранён. Не удалось обновить список агентов.",
        onSaved: close,
      });
    }
    save({
      request: (token) => apiCreateVirtualUser(token, spaceId, input),
      savedText: `Агент «${heading}» создан.`,
      failureText: "Не удалось создать AI Agent",
      staleText: "Агент создан. Не удалось обновить список агентов.",
      onSaved({ credential, ...made }) {
        if (!made.telegram || !credential?.token) return close();
        draft.forget();
        setConnection({ bot: made, token: credential.token });
      },
    });
  }

  const textField = (name: TextName) => (
    <VirtualUserMarkdownField
      key={name}
      {...TEXT_FIELDS[name]}
      {...{ canManage, saving }}
      value={form[name]}
      loading={proposal.isAwaited(name)}
      expanded={expanded === name}
      onOpenExpanded={() => setExpanded(name)}
      onChange={(text) => {
        type({ [name]: text });
        proposal.noteEdit(name, text);
      }}
    />
  );

  const back = expanded ? () => setExpanded(null) : onBack;
  // The form stays mounted behind an expanded text, with its open lists and its search.
  const formMode = expanded ? "hidden" : "visible";
  return (
    <AdminPage label="AI-агент" onEscape={connection ? undefined : back}>
      <PageHead
        title={expanded ? TEXT_FIELDS[expanded].title : heading}
        subtitle={`AI-агент · ${expanded ? heading : facts.space.title}`}
        picture={agent && <FaceOf name={heading} user={agent.virtual_user.user} />}
        backLabel={expanded ? "Назад к настройкам агента" : BACK_TO_SPACE}
        onBack={back}
      >
        {!expanded && !connection && (
          <Switch
            label={STATUS_TEXTS[form.lifecycleStatus]}
            aria-label="Переключить статус агента"
            aria-labelledby={undefined}
            checked={form.lifecycleStatus === "active"}
            // An agent is always made switched on.
            disabled={locked || !agent}
            onChange={(isOn) => type({ lifecycleStatus: isOn ? "active" : "disabled" })}
          />
        )}
      </PageHead>
      <div className="adminBody">
        {connection ? (
          <BotConnection {...connection} onDone={onBack} />
        ) : (
          <div ref={card} className="card formCard agentForm" tabIndex={-1}>
            <Activity mode={formMode}>
              <IdentityRows {...parts} controllers={controllers} isNew={!agent} />
              {isBot(form) ? (
                <BotSettings {...parts} agent={agent} userId={facts.userId} onToken={setConnection} />
              ) : (
                <ModelRows {...parts} allows={allows} />
              )}
            </Activity>
            {!isBot(form) && (expanded ? [expanded] : (["prompt", "greetingMessage"] as const)).map(textField)}
            <Activity mode={formMode}>
              {!isBot(form) && (
                <>
                  <BehaviourSwitches {...parts} allows={allows} />
                  <CapabilityChoices {...parts} allows={allows} capabilities={capabilities} />
                  <IntegrationBlocks {...parts} agent={agent} capabilities={capabilities} editTool={editTool} />
                </>
              )}
              {form.visibilityMode === "private" && <AccessChoice {...parts} members={facts.members} />}
            </Activity>
          </div>
        )}
      </div>
      {!connection && !expanded && (
        <SaveBar
          isNew={!agent}
          saving={saving}
          disabled={!canManage || !isComplete}
          error={error}
          onCancel={close}
          onSave={submitVirtualUser}
        >
          {draft.unsavedMark}
        </SaveBar>
      )}
    </AdminPage>
  );
}

/** Its button goes as the field expands, so the card takes the focus over. */
function useExpandedField() {
  const [expanded, setExpanded] = useState<TextName | null>(null);
  const card = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (expanded) (card.current?.querySelector<HTMLElement>(".markdownField textarea") ?? card.current)?.focus();
  }, [expanded]);
  return { expanded, setExpanded, card };
}
