import { type ReactNode, useMemo } from "react";

const KEYWORDS =
  "and as async await break case catch class const continue def default defer do elif else enum except export " +
  "extends false finally fn for from fun func function if impl import in interface let match new nil None not null " +
  "or package private public raise return static struct switch this throw true True False try type val var void " +
  "while with yield SELECT FROM WHERE JOIN GROUP ORDER BY INSERT INTO UPDATE SET DELETE AND OR NOT NULL AS ON LIMIT";

const tokens = new RegExp(
  [
    /(?<comment>(?<=^|\s)(?:\/\/|#\s|--\s).*)/.source,
    /(?<string>"(?:\\.|[^"\\\n]){0,500}"|'(?:\\.|[^'\\\n]){0,500}')/.source,
    `(?<keyword>\\b(?:${KEYWORDS.replaceAll(" ", "|")})\\b)`,
    /(?<number>\b\d[\d_.]*\b)/.source,
  ].join("|"),
  "gm",
);

const PLAIN_LANGUAGES = new Set(["", "text", "txt", "plain", "log", "markdown", "md"]);

/** Colours what most languages have in common. A grammar for each would cost more than the whole thread. */
export function highlightCode(code: string, language: string): ReactNode {
  if (PLAIN_LANGUAGES.has(language)) return code;
  const pieces: ReactNode[] = [];
  let copied = 0;
  for (const { 0: text, index, groups = {} } of code.matchAll(tokens)) {
    const kind = Object.keys(groups).find((name) => groups[name] !== undefined);
    pieces.push(
      code.slice(copied, index),
      <span key={index} className={`code-${kind}`}>
        {text}
      </span>,
    );
    copied = index + text.length;
  }
  return [...pieces, code.slice(copied)];
}

export function HighlightedCode({ text, language }: { text: string; language: string }) {
  return useMemo(() => highlightCode(text, language), [text, language]);
}
