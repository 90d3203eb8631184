import { useEffect, useState } from "react";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { lazyCode } from "../../frame/layout/lazyView.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, CopyGlyph } from "../../look/icons/firstGlyphs.ts";

interface MarkdownCodeBlockProps {
  text: string;
  language: string;
  /** Colours cost an element for every few characters. */
  uncoloured?: boolean;
}

const COPIED_MS = 1400;

// The colours come later; the text is there at once, and stays if they never come.
const HighlightedCode = lazyCode(
  async () => (await import("./highlightCode.tsx")).HighlightedCode,
  ({ text }) => text,
).View;

export function MarkdownCodeBlock({ text, language, uncoloured }: MarkdownCodeBlockProps) {
  // A number, so that copying again starts the time anew.
  const [copies, setCopies] = useState(0);

  useEffect(() => {
    if (!copies) return;
    const timer = setTimeout(() => setCopies(0), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copies]);

  async function copy() {
    const { ok: copied } = await copyTextToClipboard(text);
    setCopies((before) => (copied ? before + 1 : 0));
  }

  return (
    <div className="codeBlock">
      <header data-selection-ignore>
        {language || "CODE"}
        <IconButton
          size="small"
          icon={copies ? CheckGlyph : CopyGlyph}
          label={copies ? "Код скопирован" : "Скопировать код"}
          title={copies ? "Скопировано" : "Скопировать код"}
          onClick={copy}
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
