import { useState } from "react";
import { holdsWords } from "../../conversations/sending/lostChats.ts";
import { useApp } from "../../runtime/context.ts";

/** Nobody else has it, so the question before a chat is given up names it. */
export function UnsentGoesToo({ conversationId }: { conversationId: string }) {
  const app = useApp();
  const [isThere] = useState(() => holdsWords(app, conversationId));
  return isThere && <p>Вместе с чатом удалится и неотправленное.</p>;
}
