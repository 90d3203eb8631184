import { useMemo, useState } from "react";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { DocumentGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { isMemoAvailable, isUnfinished, memos } from "./memoState.ts";
import "./MemoButton.css";

export function MemoButton({ chat }: { chat: ConversationSummary }) {
  const app = useApp();
  const available = useSlice(spaceList, () => isMemoAvailable(app, chat));
  const { memo, operations, feedbackTick } = useSlice(memos, (state) => state.byChat[chat.id]) ?? {};
  const [tickOnOpening] = useState(feedbackTick ?? 0);
  const tasks = useMemo(() => countOpenMemoTasks(memo?.markdown ?? ""), [memo]);
  if (!available) return null;
  return (
    <IconButton
      className="memoButton"
      icon={DocumentGlyph}
      label={tasks > 0 ? `Открыть заметки чата, открытых задач: ${tasks}` : "Открыть заметки чата"}
      data-updating={operations?.some(isUnfinished) || undefined}
      onClick={() => app.do.navigation.openDetailsPanel({ type: "conversation-memo", conversationId: chat.id })}
    >
      {(feedbackTick ?? 0) > tickOnOpening && <i key={feedbackTick} />}
      {tasks > 0 && <Badge size="small">{tasks > 99 ? "99+" : tasks}</Badge>}
    </IconButton>
  );
}

function countOpenMemoTasks(markdown: string): number {
  return markdown.split("\n").filter((line) => /^\s*[-*]\s+\[\s\]\s+\S/.test(line)).length;
}
