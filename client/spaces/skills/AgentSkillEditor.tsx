/*
 * Creates or edits a skill of a space. EditorFrame finds the skill and hands it to SkillEditor,
 * which lays the typed draft over the saved values. The three texts then pass through useProposal,
 * which can fill them with suggestions based on the title. What is shown after that is what gets
 * submitted, through useSave, and a successful save drops the draft and leaves the page.
 */
import type { ChangeEvent } from "react";
import {
  apiCreateAgentSkill,
  apiSuggestAgentSkill,
  apiUpdateAgentSkill,
  type AgentSkillInput,
} from "../../core/endpoints/agentCapabilities.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage, PageHead } from "../../look/administration/AdminPage.tsx";
import { FormGroup, FormRow, InputRow } from "../../look/administration/FormRow.tsx";
import { Checkbox, Switch } from "../../look/controls/Choice.tsx";
import type { AgentSkill } from "../../records/agent.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { isWebSearchTool, spaceSkillLabel } from "../agents/agentLabels.ts";
import { ChosenChips, withChoice } from "../agents/choices.tsx";
import { BACK_TO_SPACE, EditorFrame, SaveBar, type EditorProps } from "../agents/EditorFrame.tsx";
import { useProposal } from "../agents/useProposal.ts";
import { useSave } from "../agents/useSave.ts";
import { suggestSkillDefaults, type SkillSuggestion } from "./skillTemplates.ts";

/**
 * Required, so that formOf has to give a value for each field and the inputs stay controlled.
 */
type SkillForm = Required<Omit<AgentSkillInput, "key">>;

/**
 * Without a `skillId` there is nothing to find, and the editor opens for a new skill.
 */
export function AgentSkillEditor({ panel }: { panel: DetailsPanel<"space-skill-editor"> }) {
  const { skillId } = panel;
  return (
    <EditorFrame
      panel={panel}
      label="Навык"
      find={skillId ? ({ capabilities }) => capabilities.skills.find(({ id }) => id === skillId) : undefined}
      Editor={SkillEditor}
    />
  );
}

function SkillEditor({ facts, agents, edited: skill, onBack }: EditorProps<AgentSkill>) {
  const app = useApp();
  const { spaceId, space } = facts;
  const { tools } = agents.capabilities;
  // The key keeps drafts apart by space and by skill. A new skill has no id, so the key ends in a
  // colon and unsaved new skills of one space share a single draft.
  const draft = useTyped<SkillForm>(`skill:${spaceId}:${skill?.id ?? ""}`);
  const { saving, error, refusalAt, save } = useSave(spaceId);
  // Typed fields win over saved ones, field by field: with only the title typed, the rest still
  // comes from the skill. After the title, status and tools are taken out, `own` holds the
  // description, the usage text and the instruction.
  const { title: typedTitle, status, requiredToolIds, ...own } = { ...formOf(skill), ...draft.typed };
  // The field itself shows `typedTitle`, since trimming there would swallow a space typed between
  // two words. The trimmed title serves the proposal, the heading, the check before saving and the
  // request.
  const title = typedTitle.trim();

  const { texts, noteEdit } = useProposal({
    title,
    own,
    enabled: !saving,
    draft: suggestSkillDefaults,
    // Without a login no request is made, and the three texts come back undefined. The answer's
    // snake_case names are turned into those of the form here.
    async propose(asked) {
      const login = currentLogin(app);
      const sent = login ? await apiSuggestAgentSkill(login.accessToken, spaceId, { title: asked }) : {};
      return { description: sent.description, whenToUse: sent.when_to_use, promptMarkdown: sent.prompt_markdown };
    },
  });

  // Builds the props shared by the three text fields. The value comes from `texts` and not from
  // the draft, so a suggestion shows in the field although nobody typed it.
  const text = (name: keyof SkillSuggestion) => ({
    value: texts[name],
    disabled: saving,
    // An edit has to reach both sides: the draft keeps it as typed, and the proposal learns that
    // this field now has a text of the user's own.
    onChange({ target: { value } }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      draft.type({ [name]: value });
      noteEdit(name, value);
    },
  });

  // Used by Cancel and after a successful save. The back button and Escape call `onBack` directly,
  // which leaves the draft alone.
  function close() {
    draft.forget();
    onBack();
  }

  // Takes the texts from `texts`, so suggestions left as they were are saved too. A required tool
  // that is missing from `tools` gets neither chip nor checkbox, yet its id is still sent with the
  // others.
  function submit() {
    const input: AgentSkillInput = {
      title,
      description: texts.description.trim(),
      whenToUse: texts.whenToUse.trim(),
      promptMarkdown: texts.promptMarkdown.trim(),
      requiredToolIds,
      status,
    };
    // The skill's presence picks update or create, and the messages along with it. As `close` is
    // passed as `onSaved`, a refused request leaves the form and its draft in place for another
    // try.
    save({
      request: (token) =>
        skill ? apiUpdateAgentSkill(token, spaceId, skill.id, input) : apiCreateAgentSkill(token, spaceId, input),
      savedText: skill ? "Навык обновлён." : `Навык «${title}» создан.`,
      failureText: skill ? "Не удалось обновить навык" : "Не удалось создать навык",
      staleText: "Навык сохранён. Не удалось обновить список навыков.",
      onSaved: close,
    });
  }

  // Clearing the title of an existing skill brings its saved title back into the heading, but Save
  // stays disabled until the field holds more than spaces.
  return (
    <AdminPage label="Навык" onEscape={onBack}>
      <PageHead
        title={title || (skill ? skill.title || "Навык" : "Новый навык")}
        subtitle={`Навык · ${space.title}`}
        backLabel={BACK_TO_SPACE}
        onBack={onBack}
      >
        <Switch
          label={status === "active" ? "Включен" : "Выключен"}
          aria-label="Переключить статус навыка"
          aria-labelledby={undefined}
          checked={status === "active"}
          disabled={saving}
          onChange={(isOn) => draft.type({ status: isOn ? "active" : "disabled" })}
        />
      </PageHead>
      <div className="adminBody">
        <div className="card formCard agentForm">
          <InputRow
            label="Название"
            {...refusalAt("title")}
            data-autofocus={skill ? undefined : ""}
            placeholder="Например, Проверять свежие данные"
            value={typedTitle}
            disabled={saving}
            onChange={(event) => draft.type({ title: event.target.value })}
          />
          <FormRow label="Описание">
            {(control) => <input {...control} placeholder="Коротко: что это за навык" {...text("description")} />}
          </FormRow>
          <FormRow label="Когда использовать">
            {(control) => (
              <textarea
                {...control}
                rows={3}
                placeholder="Опишите ситуации, в которых агенту стоит применять этот навык"
                {...text("whenToUse")}
              />
            )}
          </FormRow>
          <FormRow label="Инструкция">
            {(control) => (
              <textarea
                {...control}
                rows={10}
                placeholder="Опишите, что агент должен делать, когда этот навык выбран"
                {...text("promptMarkdown")}
              />
            )}
          </FormRow>
          <hr />
          <FormGroup
            label="Обязательные инструменты"
            hint="Инструменты, которые автоматически будут подключаться вместе с этим навыком."
          >
            <ChosenChips
              names={tools.filter(({ id }) => requiredToolIds.includes(id)).map(spaceSkillLabel)}
              shown={3}
              none="Не выбраны"
            />
            <div className="optionList">
              {tools.length === 0 && <p className="fieldHint">Инструменты пока недоступны.</p>}
              {tools.map((tool) => (
                <Checkbox
                  key={tool.id}
                  label={spaceSkillLabel(tool)}
                  hint={!isWebSearchTool(tool) && (tool.description || tool.execution_type)}
                  checked={requiredToolIds.includes(tool.id)}
                  disabled={saving}
                  onChange={(isOn) => draft.type({ requiredToolIds: withChoice(requiredToolIds, tool.id, isOn) })}
                />
              ))}
            </div>
          </FormGroup>
        </div>
      </div>
      <SaveBar isNew={!skill} saving={saving} disabled={!title} error={error} onCancel={close} onSave={submit}>
        {draft.unsavedMark}
      </SaveBar>
    </AdminPage>
  );
}

/**
 * Turns a record into form values. Missing texts become empty strings and a missing tool list an
 * empty one; a new skill starts out active.
 */
function formOf(skill: AgentSkill | undefined): SkillForm {
  return {
    title: skill?.title ?? "",
    description: skill?.description ?? "",
    whenToUse: skill?.when_to_use ?? "",
    promptMarkdown: skill?.prompt_markdown ?? "",
    requiredToolIds: skill?.required_tool_ids ?? [],
    status: skill?.status ?? "active",
  };
}
