import { useRef, useState, type ComponentProps } from "react";
import { flushSync } from "react-dom";
import { notifyPollsChanged } from "../../content/polls/pollNotices.ts";
import { pollDraftKey } from "../../conversations/sending/pollDraftKey.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { writeStored } from "../../core/storage/webStorage.ts";
import { useAskBeforeUnload } from "../../frame/forms/useAskBeforeUnload.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { TextAreaField } from "../../look/controls/Field.tsx";
import { Segments } from "../../look/controls/Segments.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp } from "../../runtime/context.ts";
import { currentUserId } from "../../session/login.ts";
import { PollAnswers } from "./PollAnswers.tsx";
import {
  isBadExplanation,
  lengthOf,
  POLL_LIMITS,
  validatePollDraft,
  withMode,
  withoutBlankEnd,
} from "./pollDraftRules.ts";
import { usePollDraft } from "./usePollDraft.ts";
import "./PollComposerDialog.css";

interface PollComposerDialogProps {
  conversationId: string;
  /** The poll's copy has joined the thread. */
  onSent(): void;
  onClose(): void;
}

const MODES = [
  { value: "poll", label: "Опрос" },
  { value: "quiz", label: "Тест" },
];

/** Serves one chat for as long as it is mounted. */
export function PollComposerDialog({ conversationId, onSent, onClose }: PollComposerDialogProps) {
  const app = useApp();
  const [storageKey] = useState(() => pollDraftKey(currentUserId(app), conversationId));
  const { draft, requestId, attempted, isUnsaved, change, freeze } = usePollDraft(storageKey);
  useAskBeforeUnload(isUnsaved);
  const [wasRefused, setWasRefused] = useState(false);
  const [isSending, setIsSending] = useState(false);
  const [sendError, setSendError] = useState("");
  const form = useRef<HTMLDivElement>(null);
  const problem = wasRefused ? validatePollDraft(draft) : undefined;
  const error = sendError || (isUnsaved && "Не удалось сохранить черновик на устройстве.");
  const kind = draft.quiz ? "тест" : "опрос";

  async function submitPollDraft() {
    const poll = withoutBlankEnd(draft);
    if (validatePollDraft(poll)) {
      flushSync(() => {
        change(poll);
        setWasRefused(true);
      });
      const find = (selector: string) => form.current?.querySelector<HTMLElement>(selector);
      (find("[aria-invalid]") ?? find("input[type=radio]"))?.focus();
      return;
    }
    freeze();
    setIsSending(true);
    setSendError("");
    const sent = app.do.sending.sendMessage(conversationId, { kind: "poll", poll, clientRequestId: requestId });
    onSent();
    const outcome = await sent;
    if (outcome.ok) {
      writeStored(storageKey, null);
      notifyPollsChanged(app, { conversation_id: conversationId });
      if (form.current) onClose();
    } else {
      setIsSending(false);
      setSendError(describeFailure(outcome.error, "Не удалось отправить. Повторите отправку."));
      form.current?.parentElement?.scrollTo({ top: 0 });
    }
  }

  return (
    <Dialog
      className="pollComposer dialog-fullOnPhone"
      title={draft.quiz ? "Новый тест" : "Новый опрос"}
      closeLabel="Закрыть"
      dismissible={!isSending}
      onClose={onClose}
      footer={
        <>
          {!attempted && <p>После отправки изменить {kind} нельзя.</p>}
          <Button
            variant="speak"
            busy={isSending}
            data-autofocus={attempted || undefined}
            onClick={() => void submitPollDraft()}
          >
            {isSending ? "Отправка…" : attempted ? "Повторить отправку" : `Создать ${kind}`}
          </Button>
        </>
      }
    >
      {/* With every field disabled, the keyboard needs something to scroll by. */}
      <div ref={form} className="pollForm" tabIndex={attempted ? 0 : undefined}>
        {error && <Banner variant="danger">{error}</Banner>}
        {attempted && !isSending && <Banner>Черновик сохранён. Повторная отправка не создаст копию.</Banner>}
        <fieldset disabled={attempted}>
          <Segments
            label="Тип публикации"
            options={MODES}
            value={draft.quiz ? "quiz" : "poll"}
            onChange={(mode) => change(withMode(draft, mode === "quiz"))}
          />
          <CountedField
            label="Вопрос"
            limit={POLL_LIMITS.question}
            placeholder="Что хотите узнать?"
            error={problem?.field === "question" && problem.text}
            value={draft.question}
            data-autofocus={attempted ? undefined : ""}
            onChange={({ target }) => change({ ...draft, question: target.value })}
          />
          <PollAnswers
            draft={draft}
            marksBadAnswers={wasRefused}
            error={problem?.field === "options" || problem?.field === "correctOption" ? problem.text : undefined}
            onChange={change}
          />
          {draft.quiz && (
            <CountedField
              label={
                <>
                  Пояснение <span className="fieldHint">· необязательно</span>
                </>
              }
              limit={POLL_LIMITS.explanation}
              placeholder="Почему этот ответ правильный?"
              hint="Участники увидят его после ответа."
              error={problem?.field === "explanation" && problem.text}
              aria-invalid={(wasRefused && isBadExplanation(draft.explanation)) || undefined}
              value={draft.explanation ?? ""}
              onChange={({ target }) => change({ ...draft, explanation: target.value })}
            />
          )}
          <div className="pollSwitches">
            <Switch
              label="Анонимное голосование"
              hint={
                draft.anonymous ? "Никто не увидит, кто за что голосовал." : "Участники увидят, кто за что голосовал."
              }
              checked={draft.anonymous}
              onChange={(anonymous) => change({ ...draft, anonymous })}
            />
            {!draft.quiz && (
              <Switch
                label="Несколько ответов"
                hint="Можно выбрать больше одного варианта."
                checked={draft.multiple_answers}
                onChange={(multiple_answers) => change({ ...draft, multiple_answers })}
              />
            )}
          </div>
        </fieldset>
      </div>
    </Dialog>
  );
}

function CountedField({ limit, ...field }: ComponentProps<typeof TextAreaField> & { limit: number; value: string }) {
  return (
    <div className="pollCountedField">
      <TextAreaField rows={2} {...field} />
      <small>
        {lengthOf(field.value)}/{limit}
      </small>
    </div>
  );
}
