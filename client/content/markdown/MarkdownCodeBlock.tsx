import { useEffect, useMemo, useState } from "react";
import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, CopyGlyph } from "../../look/icons/glyphs.ts";
import { highlightCode } from "./highlightCode.tsx";

const COPIED_MS = 1400;

export function MarkdownCodeBlock({ text, language }: { text: string; language: string }) {
  // A number, so that copying again starts the time anew.
  const [copies, setCopies] = useState(0);
  const code = useMemo(() => highlightCode(text, language), [text, language]);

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
        <code>{code}</code>
      </pre>
    </div>
  );
}
