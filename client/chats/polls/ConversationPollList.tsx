import { useState } from "react";
import { PollCard } from "../../content/polls/PollCard.tsx";
import { FailureBoundary, lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { Segments } from "../../look/controls/Segments.tsx";
import { ArrowUpRightGlyph, PollGlyph } from "../../look/icons/glyphs.ts";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { useApp } from "../../runtime/context.ts";
import { usePollMessagesPager } from "./usePollMessagesPager.ts";
import "./ConversationPollList.css";

const FILTERS = [
  { value: "", label: "Все опросы" },
  { value: "open", label: "Активные" },
  { value: "closed", label: "Завершённые" },
];

export function ConversationPollList({ conversationId }: { conversationId: string }) {
  const [status, setStatus] = useState("");
  return (
    <section className="pollList" aria-label="Опросы">
      <Segments label="Показать" options={FILTERS} value={status} onChange={setStatus} />
      <PollEntries key={`${conversationId}:${status}`} conversationId={conversationId} status={status} />
    </section>
  );
}

function PollEntries({ conversationId, status }: { conversationId: string; status: string }) {
  const { opening } = useApp().do;
  const { messages, cursor, busy, error, refresh, loadMore } = usePollMessagesPager(conversationId, status);
  return (
    <>
      {messages.map((message) => (
        <article key={message.id}>
          <FailureBoundary failure={lineFailure}>
            <PollCard
              message={message}
              foot={
                <TextButton onClick={() => opening.openChatOrDiscussion({ conversationId, messageId: message.id })}>
                  <ArrowUpRightGlyph size="small" /> Перейти к сообщению
                </TextButton>
              }
            />
          </FailureBoundary>
        </article>
      ))}
      {error && <RetryBanner onRetry={refresh}>{error}</RetryBanner>}
      {!busy && !error && messages.length === 0 && <EmptyState icon={PollGlyph} title="Пока нет опросов" />}
      {cursor && (
        <Button disabled={busy} onClick={loadMore}>
          Ещё опросы
        </Button>
      )}
      <p role="status">{busy && "Загрузка…"}</p>
    </>
  );
}
