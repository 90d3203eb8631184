import { useEffect, type ReactNode } from "react";
import { navigation, type DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage, PageHead } from "../../look/administration/AdminPage.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { useApp } from "../../runtime/context.ts";
import { useSpaceFacts, type SpaceFacts } from "../page/useSpaceFacts.ts";
import type { SpaceAgents } from "./agentState.ts";
import { useSpaceAgents } from "./useSpaceAgents.ts";
import "./agents.css";

type EditorPanel = DetailsPanel<"space-ai-agent-editor" | "space-skill-editor">;

export interface EditorProps<Edited> {
  facts: SpaceFacts;
  agents: SpaceAgents;
  /** Absent for a new one. */
  edited: Edited | undefined;
  onBack(): void;
}

interface EditorFrameProps<Edited> {
  panel: EditorPanel;
  label: string;
  /** Absent for a new one. */
  find: ((agents: SpaceAgents) => Edited | undefined) | undefined;
  Editor: (props: EditorProps<Edited>) => ReactNode;
}

interface SaveBarProps {
  isNew: boolean;
  saving: boolean;
  disabled: boolean;
  error: string;
  onCancel(): void;
  onSave(): void;
  /** The mark of what is not saved. */
  children: ReactNode;
}

export const BACK_TO_SPACE = "Назад к настройкам пространства";

/** Brings what an editor needs. A record that is not there is never taken for a new one. */
export function EditorFrame<Edited>({ panel, label, find, Editor }: EditorFrameProps<Edited>) {
  const app = useApp();
  const { spaceId } = panel;
  const facts = useSpaceFacts(spaceId);
  const { agents, loaded, error, retry } = useSpaceAgents(spaceId);
  const edited = agents && find?.(agents);
  const isReady = agents && facts.roster.loaded && (edited || !find);

  const staleReason = isReady ? error : "";
  useEffect(() => {
    if (staleReason) app.do.status.setNotice(`Настройки AI пока недоступны: ${staleReason}`);
  }, [app, staleReason]);

  function onBack() {
    // A save may end after the user has gone elsewhere.
    if (app.slice(navigation).get().detailsPanel !== panel) return;
    if ("returnTo" in panel && panel.returnTo) app.do.navigation.closeDetailsPanel();
    else app.do.navigation.openDetailsPanel({ type: "space-details", spaceId, tab: "virtual" });
  }

  if (isReady) return <Editor {...{ facts, agents, edited, onBack }} />;
  return (
    <AdminPage label={label} onEscape={onBack}>
      <PageHead title={label} subtitle={facts.space.title} backLabel={BACK_TO_SPACE} onBack={onBack} />
      <div className="adminBody">
        {loaded && facts.roster.loaded ? (
          <FieldError>{label} удалён или больше вам не доступен. Вернитесь к списку.</FieldError>
        ) : (
          <SectionStatus
            waitingText="Загрузка настроек…"
            error={error || facts.roster.error}
            onRetry={() => {
              retry();
              facts.roster.retry();
            }}
          />
        )}
      </div>
    </AdminPage>
  );
}

export function SaveBar({ isNew, saving, disabled, error, onCancel, onSave, children }: SaveBarProps) {
  return (
    <footer className="saveBar editorSaveBar">
      {error && <FieldError>{error}</FieldError>}
      {!isNew && children}
      <Button variant="quiet" disabled={saving} onClick={() => onCancel()}>
        Отмена
      </Button>
      <Button variant="primary" busy={saving} disabled={disabled} onClick={() => onSave()}>
        {isNew ? "Создать" : "Сохранить"}
      </Button>
    </footer>
  );
}
