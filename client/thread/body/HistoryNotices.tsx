import { Button, TextButton } from "../../look/controls/Button.tsx";
import { AlertGlyph, ChatGlyph, RefreshGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { type ThreadHistory, ThreadSubjectContext, useThreadInput } from "../threadInputs.ts";

interface NoticeProps {
  history: ThreadHistory;
  onRetry: () => void;
}

const FAILURES = {
  reconnecting: {
    icon: RefreshGlyph,
    title: "Восстанавливаем соединение…",
    text: "Сообщения появятся после восстановления связи.",
  },
  error: { icon: AlertGlyph, title: "Не удалось загрузить сообщения", text: "Попробуйте загрузить историю ещё раз." },
};

export function EmptyHistory({ history: { initialHistoryState: state, loadingMessages }, onRetry }: NoticeProps) {
  const { composerEnabled } = useThreadInput(ThreadSubjectContext);
  if (state === "ready") {
    return (
      <EmptyState
        className="threadEmpty"
        icon={ChatGlyph}
        title="Переписка началась"
        text={`Здесь будут появляться новые сообщения.${composerEnabled ? " Отправьте первое сообщение ниже." : ""}`}
      />
    );
  }
  if (state === "loading")
    return <EmptyState className="threadEmpty" role="status" aria-busy title="Загрузка сообщений…" />;
  return (
    <EmptyState className="threadEmpty" role="status" {...FAILURES[state]}>
      <Button disabled={loadingMessages} onClick={onRetry}>
        Повторить
      </Button>
    </EmptyState>
  );
}

/** Lies over the history, so that its coming and going moves no row. */
export function OlderHistoryNotice({ history: { loadingOlderMessages, historyLoadError }, onRetry }: NoticeProps) {
  if (!loadingOlderMessages)
    return historyLoadError && <RetryNotice className="threadPill" text={historyLoadError} onRetry={onRetry} />;
  return (
    <div className="threadPill" role="status">
      <Spinner />
      Загружаем предыдущие сообщения…
    </div>
  );
}

export function RetryNotice({ className, text, onRetry }: { className: string; text: string; onRetry: () => void }) {
  return (
    <div className={className} role="status">
      {text}
      <TextButton onClick={onRetry}>Повторить</TextButton>
    </div>
  );
}

/** Covers the history until it is positioned. The bubbles come only when the wait is long enough to be noticed. */
export function HistorySkeleton({ showsBubbles }: { showsBubbles: boolean }) {
  return (
    <div className="threadSkeleton" aria-hidden="true">
      {showsBubbles && ["short", "normal", "medium"].map((length) => <span key={length} className="skeleton" />)}
    </div>
  );
}
