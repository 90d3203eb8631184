/*
 * Lists the skills that belong to the space itself and leads to their editor. The section keeps no
 * state: the skills come in as props, and both buttons open the same details panel, with or
 * without a skill id.
 */
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, StatusPill } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { LightningGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import type { AgentSkill } from "../../records/agent.ts";
import { useApp } from "../../runtime/context.ts";

interface SkillsSectionProps {
  spaceId: string;
  skills: readonly AgentSkill[];
  /**
   * Disables adding and editing alike; the list stays readable.
   */
  busy: boolean;
}

export function SkillsSection({ spaceId, skills, busy }: SkillsSectionProps) {
  const { openDetailsPanel } = useApp().do.navigation;
  // Called without an id it opens the editor for a new skill. The add button wraps it in an arrow
  // function, as otherwise the click event would arrive as `skillId`.
  const openEditor = (skillId?: string) => openDetailsPanel({ type: "space-skill-editor", spaceId, skillId });
  // Skills of another scope may be among those passed in; they are left out here and get no edit
  // button.
  const own = skills.filter(({ scope_type }) => scope_type === "space");
  // With no skills of its own the space still gets the heading and the add button, just no card.
  // The tool count is added only above zero: two required tools end the line with "Требует
  // инструментов: 2", while an empty or missing list adds nothing.
  return (
    <PageSection
      title="Навыки пространства"
      hint="Пользовательские инструкции, которые можно подключать к агентам."
      action={
        <Button icon={PlusGlyph} disabled={busy} onClick={() => openEditor()}>
          Добавить навык
        </Button>
      }
    >
      {own.length > 0 && (
        <div className="card recordCard">
          <ul>
            {own.map(({ id, title, description, status, required_tool_ids: tools }) => (
              <RecordRow
                key={id}
                picture={
                  <span className="listRowIcon">
                    <LightningGlyph />
                  </span>
                }
                title={title}
                lines={
                  <small>
                    {description || "Навык пространства"}
                    {tools?.length ? ` · Требует инструментов: ${tools.length}` : ""}
                  </small>
                }
                fact={status === "disabled" && <StatusPill>Выключен</StatusPill>}
              >
                <div className="recordActions">
                  <Button variant="quiet" size="small" disabled={busy} onClick={() => openEditor(id)}>
                    Редактировать
                  </Button>
                </div>
              </RecordRow>
            ))}
          </ul>
        </div>
      )}
    </PageSection>
  );
}
