import { useCopied } from "../../core/desktop/useCopied.ts";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { lazyCode } from "../../frame/layout/lazyView.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, CopyGlyph } from "../../look/icons/glyphs.ts";

interface MarkdownCodeBlockProps {
  text: string;
  language: string;
  /** Colours cost an element for every few characters. */
  uncoloured?: boolean;
}

const COPIED_MS = 1400;
/** Whatever follows the backticks counts as a language, and laying out one endless word takes seconds. */
const LONGEST_LANGUAGE = 30;

// The colours come later; the text is there at once, and stays if they never come.
const HighlightedCode = lazyCode(
  async () => (await import("./highlightCode.tsx")).HighlightedCode,
  ({ text }) => text,
).View;

export function MarkdownCodeBlock({ text, language, uncoloured }: MarkdownCodeBlockProps) {
  const { copiedText, copy } = useCopied(COPIED_MS);
  const isCopied = copiedText !== undefined;

  return (
    <div className="codeBlock">
      <header data-selection-ignore>
        {language.slice(0, LONGEST_LANGUAGE) || "CODE"}
        <IconButton
          size="small"
          icon={isCopied ? CheckGlyph : CopyGlyph}
          label={isCopied ? "Код скопирован" : "Скопировать код"}
          title={isCopied ? "Скопировано" : "Скопировать код"}
          onClick={() => void copy(text)}
        />
      </header>
      <pre tabIndex={0}>
        <code>
          <FailureBoundary failure={() => text}>
            {uncoloured ? text : <HighlightedCode text={text} language={language} />}
          </FailureBoundary>
        </code>
      </pre>
    </div>
  );
}
