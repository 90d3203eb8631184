import { useState } from "react";
import { FormGroup } from "../../../look/administration/FormRow.tsx";
import { Checkbox } from "../../../look/controls/Choice.tsx";
import { ChevronDownGlyph } from "../../../look/icons/glyphs.ts";
import { Chip } from "../../../look/status/Chip.tsx";
import {
  agentSkillDescription,
  agentSkillLabel,
  agentToolDescription,
  agentToolLabel,
  isBuiltIn,
  isWebSearchTool,
} from "../agentLabels.ts";
import type { Capabilities } from "../agentState.ts";
import { ChosenChips, withChoice } from "../choices.tsx";
import { effectiveTools, requiredTools, type AgentFormProps, type Allows } from "./agentForm.ts";

interface ChoicesProps extends AgentFormProps {
  capabilities: Capabilities;
  allows: Allows;
}

interface ListToggleProps {
  label: string;
  isOpen: boolean;
  disabled: boolean;
  onToggle(isOpen: boolean): void;
}

const NOTHING = "Ничего не выбрано";

export function CapabilityChoices(props: ChoicesProps) {
  return (
    <>
      <hr />
      <SkillChoice {...props} />
      <hr />
      <ToolChoice {...props} />
      {props.capabilities.mcp_servers.length > 0 && (
        <>
          <hr />
          <ToolServerChoice {...props} />
        </>
      )}
    </>
  );
}

function SkillChoice({ form: { skillIds }, edit, locked, allows, capabilities: { skills } }: ChoicesProps) {
  const chosen = skills.filter(({ id }) => skillIds.includes(id));
  return (
    <FormGroup label="Навыки" hint="Выберите возможности и сценарии поведения для агента.">
      <ChosenChips names={chosen.map(agentSkillLabel)} shown={3} none={NOTHING} />
      <div className="optionList">
        {skills.length === 0 && <p className="fieldHint">Навыки пока не настроены.</p>}
        {skills.map((skill) => {
          const toolCount = skill.required_tool_ids?.length ?? 0;
          return (
            <Checkbox
              key={skill.id}
              label={
                <>
                  {agentSkillLabel(skill)}
                  {!isBuiltIn(skill) && <Chip variant="info">Навык пространства</Chip>}
                  {toolCount > 0 && <Chip>Требует инструментов: {toolCount}</Chip>}
                </>
              }
              hint={agentSkillDescription(skill)}
              checked={chosen.includes(skill)}
              disabled={locked || !allows("skills")}
              onChange={(isOn) => edit({ skillIds: withChoice(skillIds, skill.id, isOn) })}
            />
          );
        })}
      </div>
    </FormGroup>
  );
}

function ToolChoice({ form, edit, locked, allows, capabilities }: ChoicesProps) {
  const effective = effectiveTools(form, capabilities);
  const required = requiredTools(form.skillIds, capabilities);
  const [isOpen, setOpen] = useState(effective.length > 0);
  return (
    <FormGroup
      label={<ListToggle label="Инструменты" isOpen={isOpen} disabled={!allows("tools")} onToggle={setOpen} />}
      hint="Исполняемые возможности, которые агент может запускать. В большинстве случаев необходимые инструменты выбираются автоматически при добавлении навыков и выбирать их дополнительно не требуется."
    >
      <ChosenChips names={effective.map(agentToolLabel)} shown={3} none={NOTHING} />
      {isOpen && (
        <div className="optionList">
          {capabilities.tools.length === 0 && <p className="fieldHint">Инструменты пока недоступны.</p>}
          {capabilities.tools.map((tool) => {
            const neededBy = [...new Set(required.get(tool.id)?.map(agentSkillLabel))].join(", ");
            return (
              <Checkbox
                key={tool.id}
                label={
                  <>
                    {agentToolLabel(tool)}
                    {!isBuiltIn(tool) && <Chip variant="info">Инструмент пространства</Chip>}
                    {neededBy && <Chip>Требуется для: {neededBy}</Chip>}
                  </>
                }
                hint={!isWebSearchTool(tool) && agentToolDescription(tool)}
                checked={effective.includes(tool)}
                disabled={locked || !allows("tools") || required.has(tool.id)}
                onChange={(isOn) => edit({ toolIds: withChoice(form.toolIds, tool.id, isOn) })}
              />
            );
          })}
        </div>
      )}
    </FormGroup>
  );
}

function ToolServerChoice({ form: { mcpServerIds }, edit, locked, allows, capabilities }: ChoicesProps) {
  const chosen = capabilities.mcp_servers.filter(({ id }) => mcpServerIds.includes(id));
  const [isOpen, setOpen] = useState(chosen.length > 0);
  return (
    <FormGroup
      label={<ListToggle label="MCP-серверы" isOpen={isOpen} disabled={!allows("mcp_servers")} onToggle={setOpen} />}
      hint="Внешние подключения и данные, доступные агенту."
    >
      <ChosenChips names={chosen.map(({ title }) => title)} shown={2} none={NOTHING} />
      {isOpen && (
        <div className="optionList">
          {capabilities.mcp_servers.map((server) => (
            <Checkbox
              key={server.id}
              label={
                <>
                  {server.title}
                  {isBuiltIn(server) ? <Chip>Встроенный сервер</Chip> : <Chip variant="info">Сервер пространства</Chip>}
                </>
              }
              hint={server.server_url}
              checked={chosen.includes(server)}
              disabled={locked || !allows("mcp_servers")}
              onChange={(isOn) => edit({ mcpServerIds: withChoice(mcpServerIds, server.id, isOn) })}
            />
          ))}
        </div>
      )}
    </FormGroup>
  );
}

function ListToggle({ label, isOpen, disabled, onToggle }: ListToggleProps) {
  return (
    <button
      type="button"
      className="agentListToggle"
      aria-expanded={isOpen}
      disabled={disabled}
      onClick={() => onToggle(!isOpen)}
    >
      {label}
      <ChevronDownGlyph size="small" />
    </button>
  );
}
