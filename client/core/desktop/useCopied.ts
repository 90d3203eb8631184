import { useEffect, useState } from "react";
import { copyTextToClipboard } from "./clipboard.ts";

/** Copies, and says for `markMs` what has been copied. */
export function useCopied(markMs: number) {
  // An object, so that copying the same text again starts the time anew.
  const [copied, setCopied] = useState<{ text: string } | null>(null);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(null), markMs);
    return () => clearTimeout(timer);
  }, [copied, markMs]);

  async function copy(text: string): Promise<boolean> {
    const { ok } = await copyTextToClipboard(text);
    setCopied(ok ? { text } : null);
    return ok;
  }

  return { copiedText: copied?.text, copy };
}
