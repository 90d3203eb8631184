import { useState } from "react";
import { DocumentMarkdown } from "../../../content/markdown/DocumentMarkdown.tsx";
import { classNames } from "../../../look/classNames.ts";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { Segments } from "../../../look/controls/Segments.tsx";
import { ExpandGlyph } from "../../../look/icons/glyphs.ts";
import { StatusPill } from "../../../look/administration/RecordRow.tsx";
import { useApp } from "../../../runtime/context.ts";

interface VirtualUserMarkdownFieldProps {
  title: string;
  placeholder: string;
  rows: number;
  /** Shown as the agent will say it. */
  isSpeech?: boolean;
  value: string;
  /** A proposal for it is on its way. */
  loading: boolean;
  canManage: boolean;
  saving: boolean;
  expanded: boolean;
  onChange(text: string): void;
  onOpenExpanded(): void;
}

export function VirtualUserMarkdownField(props: VirtualUserMarkdownFieldProps) {
  const { title, value, loading, canManage, expanded } = props;
  const { openMessageLink } = useApp().do.opening;
  const isBlank = !value.trim();
  // Until the user chooses, a text is read and a blank is written. A proposal takes that choice back.
  const [chosen, setChosen] = useState<"view" | "edit" | null>(null);
  if (loading && chosen) setChosen(null);
  const mode = chosen ?? (isBlank && canManage && !loading ? "edit" : "view");
  const rendered = <DocumentMarkdown value={value} onOpenMessageLink={openMessageLink} />;

  return (
    <div className={classNames("markdownField", expanded && "markdownField-expanded")} role="group" aria-label={title}>
      <header>
        <h4 aria-level={3}>{title}</h4>
        <span role="status">
          {loading && (
            <StatusPill bare state="waiting">
              Генерируем
            </StatusPill>
          )}
        </span>
        <Segments
          label={`Режим поля ${title}`}
          value={mode}
          onChange={setChosen}
          options={[
            { value: "view", label: "Просмотр", disabled: loading },
            { value: "edit", label: "Редактировать", disabled: loading || !canManage },
          ]}
        />
        {!expanded && (
          <IconButton
            icon={ExpandGlyph}
            size="small"
            label={`Открыть поле ${title} во весь экран`}
            title="Открыть во весь экран"
            disabled={loading}
            onClick={() => props.onOpenExpanded()}
          />
        )}
      </header>
      {mode === "edit" ? (
        <textarea
          className="input"
          aria-label={title}
          rows={props.rows}
          placeholder={props.placeholder}
          spellCheck={false}
          value={value}
          disabled={props.saving || !canManage}
          onChange={(event) => {
            setChosen("edit");
            props.onChange(event.target.value);
          }}
        />
      ) : isBlank ? (
        <p className="markdownView fieldHint">{loading ? "Генерируем текст..." : "Пока пусто."}</p>
      ) : props.isSpeech ? (
        <div className="markdownView canvas">
          <div className="bubble">{rendered}</div>
        </div>
      ) : (
        <div className="markdownView">{rendered}</div>
      )}
    </div>
  );
}
