import { Fragment, useMemo } from "react";
import { DocumentMarkdown } from "../../content/markdown/DocumentMarkdown.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import type { Glyph } from "../../look/icons/glyph.tsx";
import {
  BookmarkGlyph,
  ChecklistGlyph,
  DecisionGlyph,
  DocumentGlyph,
  InfoCircleGlyph,
} from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import {
  contentOf,
  MEMO_TITLES,
  parseMemoSections,
  parseMemoSubsections,
  splitPlan,
  type MemoSection,
} from "./memoRules.ts";

interface MemoSheetProps {
  markdown: string;
  /** Without it the checklist cannot be changed. */
  onToggleChecklistItem?: (line: number, checked: boolean) => void;
}

const SECTION_GLYPHS = new Map<string, Glyph>([
  [MEMO_TITLES.fact, InfoCircleGlyph],
  [MEMO_TITLES.decision, DecisionGlyph],
  [MEMO_TITLES.plan, ChecklistGlyph],
  [MEMO_TITLES.useful, BookmarkGlyph],
]);

export function MemoSheet({ markdown, onToggleChecklistItem }: MemoSheetProps) {
  const sections = useMemo(() => parseMemoSections(markdown), [markdown]);
  // A text without any heading would otherwise look as if it had been lost.
  const preface = contentOf(markdown.split(/\r?\n/).slice(0, sections[0] ? sections[0].startLine - 1 : undefined));
  return (
    <article className="card memoSheet">
      {preface && (
        <div className="memoPreface">
          <MemoText value={preface} />
        </div>
      )}
      {sections.map((section, place) => {
        const Icon = SECTION_GLYPHS.get(section.title) ?? DocumentGlyph;
        return (
          <section key={place} className="memoSection">
            <h3>
              <Icon />
              {section.title}
            </h3>
            <div>
              {section.title === MEMO_TITLES.plan ? (
                <Plan section={section} onToggleChecklistItem={onToggleChecklistItem} />
              ) : (
                <Subsections section={section} />
              )}
            </div>
          </section>
        );
      })}
    </article>
  );
}

function Plan({
  section,
  onToggleChecklistItem,
}: Pick<MemoSheetProps, "onToggleChecklistItem"> & { section: MemoSection }) {
  const { tasks, rest } = splitPlan(section);
  return (
    <>
      <MemoText value={rest} />
      {tasks.map(({ line, done, text }) => (
        <Checkbox
          key={line}
          label={<MemoText value={text} />}
          checked={done}
          disabled={!onToggleChecklistItem}
          onChange={(checked) => onToggleChecklistItem?.(line, checked)}
        />
      ))}
    </>
  );
}

function Subsections({ section }: { section: MemoSection }) {
  const subsections = parseMemoSubsections(section);
  return (
    <>
      <MemoText value={contentOf(section.lines.slice(0, subsections[0] ? subsections[0].startLine - 1 : undefined))} />
      {subsections.map(({ title, lines }, place) => (
        <Fragment key={place}>
          <h4>{title}</h4>
          <MemoText value={contentOf(lines)} />
        </Fragment>
      ))}
    </>
  );
}

function MemoText({ value }: { value: string }) {
  const { opening } = useApp().do;
  return value && <DocumentMarkdown value={value} onOpenMessageLink={opening.openMessageLink} />;
}
