import { useUnavailable } from "../../look/controls/useUnavailable.ts";
import { CheckGlyph, CloseGlyph } from "../../look/icons/glyphs.ts";
import type { Poll, PollOption } from "../../records/poll.ts";
import { ballotOf, optionName, optionVerdict, percentOf } from "./pollRules.ts";

interface PollOptionRowProps {
  poll: Poll;
  option: PollOption;
  picked: boolean;
  disabled: boolean;
  showsVoters: boolean;
  onToggle(): void;
  onToggleVoters(anchor: Element): void;
}

/** As high with results as without, so that a vote moves nothing around it. */
export function PollOptionRow(props: PollOptionRowProps) {
  const { poll, option, picked, disabled, showsVoters, onToggle, onToggleVoters } = props;
  const verdict = optionVerdict(poll, option, picked);
  const percent = percentOf(option.voter_count, poll.total_voters);
  const share = `${percent}% · ${option.voter_count ?? 0}`;
  const canTakeBack = !disabled && !poll.quiz && ballotOf(poll).includes(option.id);
  const mark = verdict === "wrong" ? <CloseGlyph /> : (verdict || picked) && <CheckGlyph />;
  return (
    <div className="pollRow" data-verdict={verdict}>
      <button
        type="button"
        className="pollOption"
        aria-pressed={picked}
        aria-label={optionName(poll, option, picked)}
        title={canTakeBack ? "Нажмите, чтобы убрать голос за этот ответ" : undefined}
        onClick={onToggle}
        {...useUnavailable(disabled, {})}
      >
        <span
          className="pollTick"
          data-square={poll.multiple_answers || undefined}
          data-empty={(!mark && !poll.results_visible) || undefined}
        >
          {mark}
        </span>
        <span>
          {option.text}
          {verdict === "correct" && <small>{picked ? "Ваш верный ответ" : "Верный ответ"}</small>}
          {verdict === "wrong" && <small>Ваш ответ · неверно</small>}
        </span>
        {poll.results_visible && (
          <span className="pollBar">
            <i style={{ width: `${percent}%` }} />
          </span>
        )}
      </button>
      {poll.results_visible &&
        (poll.anonymous ? (
          <span className="pollShare">{share}</span>
        ) : (
          <button
            type="button"
            className="pollShare"
            aria-label={`Участники: ${option.text}`}
            aria-haspopup="dialog"
            aria-expanded={showsVoters}
            onClick={(event) => {
              event.stopPropagation();
              // The thread keeps the mouse from moving the focus, and the list must have a place to give it back to.
              event.currentTarget.focus({ preventScroll: true });
              onToggleVoters(event.currentTarget);
            }}
          >
            {share}
          </button>
        ))}
    </div>
  );
}
