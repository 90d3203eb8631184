import type { ReactNode } from "react";

/** Marks every occurrence of the query, whatever its case. */
export function highlightMatches(text: string, query: string): ReactNode {
  if (!query.trim()) return text;
  const pieces = text.split(new RegExp(`(${RegExp.escape(query.trim())})`, "i"));
  return pieces.map((piece, index) => (index % 2 === 1 ? <mark key={index}>{piece}</mark> : piece));
}
