import { type UIEvent, useEffect, useRef } from "react";
import { useStore } from "zustand";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { classNames } from "../../look/classNames.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { pointToOption } from "../../look/keyboard/pointToOption.ts";
import type { ComposerController } from "../ComposerController.ts";
import type { RichComposerProps } from "../richComposerContract.ts";
import { mentionCandidateName } from "./mentionCandidate.ts";
import "./MentionPicker.css";

interface MentionPickerProps {
  id: string;
  composer: ComposerController;
  search: RichComposerProps;
}

const LOAD_MORE_DISTANCE = 72;

/** The focus stays in the text; the keys that move through the list are the composer's. */
export function MentionPicker({ id, composer, search }: MentionPickerProps) {
  const { mentionCandidates: candidates = [], mentionCandidatesLoading: loading } = search;
  const { mentionCandidatesLoadingMore: loadingMore, mentionCandidatesError: error } = search;
  const active = useStore(composer.view, (view) => Math.min(view.activeCandidate, candidates.length - 1));
  const list = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const option = list.current?.children[active];
    const field = composer.getRootElement();
    if (!option || !field) return;
    option.scrollIntoView({ block: "nearest" });
    return pointToOption(field, id, option.id);
  }, [active, composer, id]);

  function onScroll({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) {
    const nearEnd = scrollHeight - scrollTop - clientHeight <= LOAD_MORE_DISTANCE;
    if (nearEnd && search.mentionCandidatesHasMore && !loadingMore) search.onLoadMoreMentionCandidates?.();
  }

  const emptyText = loading ? "Загружаем участников…" : error ? "" : "Участники не найдены";
  const status = candidates.length === 0 ? emptyText : loadingMore && "Загружаем ещё…";
  return (
    <div className="composerFloating mentionPopover" onMouseDown={(event) => event.preventDefault()}>
      <div
        ref={list}
        id={id}
        className="scrolls"
        role="listbox"
        aria-label="Упоминания участников"
        tabIndex={-1}
        onScroll={onScroll}
      >
        {candidates.map((candidate, index) => {
          const name = mentionCandidateName(candidate);
          const subtitle = candidate.display_name || "Участник";
          return (
            <div
              key={candidate.user_id}
              id={`${id}-${index}`}
              className={classNames("mentionOption", index === active && "activeMentionOption")}
              role="option"
              aria-selected={index === active}
              // Not on entering: a list that scrolls under a resting pointer would take the choice from the keys.
              onMouseMove={() => composer.view.setState({ activeCandidate: index })}
              onClick={() => composer.insertCandidate(candidate)}
            >
              <Avatar title={name} kind="dm" src={candidate.avatar_url ?? undefined} />
              <span className="mentionOptionText">
                <strong>{name}</strong>
                {subtitle.trim() !== name && <small>{subtitle}</small>}
              </span>
            </div>
          );
        })}
      </div>
      {status && (
        <p className="mentionPopoverStatus" role="status">
          {status}
        </p>
      )}
      {Boolean(error) && (
        <p className="mentionPopoverStatus" role="alert">
          Не удалось загрузить участников
          <TextButton onClick={() => search.onRetryMentionCandidates?.()}>Повторить</TextButton>
        </p>
      )}
    </div>
  );
}
