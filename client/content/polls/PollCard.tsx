import { useId, useRef, useState, type ReactNode } from "react";
import { flushSync } from "react-dom";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import type { Message } from "../../records/message.ts";
import type { Poll, PollOption } from "../../records/poll.ts";
import { PollOptionRow } from "./PollOptionRow.tsx";
import { ballotOf, correctOptionId, isBallot, pollKindLabel } from "./pollRules.ts";
import { PollVotersPopup } from "./PollVotersPopup.tsx";
import { usePollBallot } from "./usePollBallot.ts";
import "./PollCard.css";

interface PollCardProps {
  message: Message;
  /** Stands at the end of the last line. */
  foot?: ReactNode;
}

export function PollCard({ message, foot }: PollCardProps) {
  return <LivePoll key={message.id} message={message} foot={foot} />;
}

function LivePoll({ message, foot }: PollCardProps) {
  const { ballot, poll, selection, busy, ready, error } = usePollBallot(message);
  // An `aria-label` would be all that is read out of the message.
  const questionId = useId();
  const [voters, setVoters] = useState<{ option: PollOption; anchor: Element; revision: number } | null>(null);
  if (!poll) {
    return (
      <section className="pollCard" aria-label="Опрос">
        <p className="pollText">{message.body}</p>
        {foot}
      </section>
    );
  }

  const isIdle = ready && !busy;
  const canVote = isIdle && Boolean(poll.can_vote);
  // A list of an earlier revision would disagree with the number beside it.
  const shownVoters = voters?.revision === poll.revision ? voters : null;
  return (
    <section className="pollCard" aria-labelledby={questionId} onDoubleClick={(event) => event.stopPropagation()}>
      <header>
        <strong id={questionId}>{poll.question}</strong>
        <small>{pollKindLabel(poll)}</small>
      </header>
      <div role="group" aria-label="Варианты ответа" aria-busy={!ready && Boolean(poll.can_vote)}>
        {poll.options.map((option) => {
          const showsVoters = shownVoters?.option.id === option.id;
          return (
            <PollOptionRow
              key={option.id}
              poll={poll}
              option={option}
              picked={selection.includes(option.id)}
              disabled={!canVote}
              showsVoters={showsVoters}
              onToggle={() => void ballot.toggleOption(option.id)}
              onToggleVoters={(anchor) => setVoters(showsVoters ? null : { option, anchor, revision: poll.revision })}
            />
          );
        })}
      </div>
      {poll.quiz && (
        <p className="srOnly" role="status">
          {quizVerdict(poll)}
        </p>
      )}
      {poll.explanation && <p className="pollExplanation">{poll.explanation}</p>}
      {error && (
        <RetryBanner retryLabel="Обновить" onRetry={() => void ballot.refresh()}>
          {error}
        </RetryBanner>
      )}
      <PollActions canClose={Boolean(poll.can_close)} disabled={!isIdle} onClosePoll={() => void ballot.close()}>
        {poll.multiple_answers && poll.can_vote && (
          <Button
            variant={isBallot(poll, selection) ? undefined : "primary"}
            size="small"
            disabled={!canVote || selection.length === 0}
            onClick={() => void ballot.vote(selection)}
          >
            Проголосовать
          </Button>
        )}
      </PollActions>
      <div className="pollFoot">
        <span className="pollTotal" aria-live="polite">
          Участников: {poll.total_voters ?? 0}
          {busy && " · Сохранение…"}
        </span>
        {foot}
      </div>
      {shownVoters && (
        <PollVotersPopup
          key={shownVoters.option.id}
          message={message}
          option={shownVoters.option}
          anchor={shownVoters.anchor}
          onClose={() => setVoters(null)}
        />
      )}
    </section>
  );
}

interface PollActionsProps {
  canClose: boolean;
  disabled: boolean;
  onClosePoll(): void;
  children: ReactNode;
}

/** The question about closing takes the place of the actions. */
function PollActions({ canClose, disabled, onClosePoll, children }: PollActionsProps) {
  const [isAsking, setIsAsking] = useState(false);
  const focused = useRef<HTMLButtonElement>(null);

  function ask(asks: boolean) {
    flushSync(() => setIsAsking(asks));
    focused.current?.focus({ preventScroll: true });
  }

  if (canClose && isAsking) {
    return (
      <footer className="pollActions">
        <p>Завершить опрос для всех копий?</p>
        <Button ref={focused} size="small" onClick={() => ask(false)}>
          Отмена
        </Button>
        <Button
          variant="dangerSolid"
          size="small"
          disabled={disabled}
          onClick={() => {
            ask(false);
            onClosePoll();
          }}
        >
          Завершить
        </Button>
      </footer>
    );
  }
  if (!canClose && !children) return null;
  return (
    <footer className="pollActions">
      {children}
      {canClose && (
        <TextButton ref={focused} disabled={disabled} onClick={() => ask(true)}>
          Завершить опрос
        </TextButton>
      )}
    </footer>
  );
}

function quizVerdict(poll: Poll): string {
  const correctId = correctOptionId(poll);
  if (!correctId || ballotOf(poll).length === 0) return "";
  return ballotOf(poll).includes(correctId) ? "Верно!" : "Неверно. Правильный ответ отмечен.";
}
