import type { ReactNode } from "react";

/** Marks every occurrence of the query, whatever its case, and with "е" for "ё". */
export function highlightMatches(text: string, query: string): ReactNode {
  if (!query.trim()) return text;
  const pattern = RegExp.escape(query.trim()).replace(/[её]/gi, "[её]");
  const pieces = text.split(new RegExp(`(${pattern})`, "i"));
  return pieces.map((piece, index) => (index % 2 === 1 ? <mark key={index}>{piece}</mark> : piece));
}
