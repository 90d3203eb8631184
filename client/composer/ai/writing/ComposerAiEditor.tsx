import { type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { classNames } from "../../../look/classNames.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { CloseGlyph, SparkleGlyph } from "../../../look/icons/glyphs.ts";
import { AiFooter } from "./AiFooter.tsx";
import { AiSettings, InstructionForm } from "./AiSettings.tsx";
import { PostForm } from "./PostForm.tsx";
import { type PostPlace, PostPreview } from "./PostPreview.tsx";
import { ResultEditor } from "./ResultEditor.tsx";
import type { Writing } from "./keptWriting.ts";
import { usePostCover } from "./usePostCover.ts";
import { type AiMode, isStale } from "./WritingAssistant.ts";
import "./ComposerAiEditor.css";

export interface AiResult {
  text: string;
  mode: AiMode;
  cover: File | undefined;
  /** What the composer held when this was asked for. */
  baseComposerText: string;
}

interface ComposerAiEditorProps {
  /** It is there again at the next opening. For another one the host mounts another editor. */
  writing: Writing;
  place: PostPlace;
  composerText: string;
  /** It still is the text that the editor was opened for, though it may have been corrected. */
  isSameText: boolean;
  canCreatePost: boolean;
  applyDisabled: boolean;
  /** Rejects with a text for the user. */
  onApply(result: AiResult): Promise<void>;
  onClose(): void;
}

/** The sheet above the composer in which the AI rewrites its text or drafts a post. It sends nothing to the chat. */
export function ComposerAiEditor(props: ComposerAiEditorProps) {
  const { writing, place, composerText, isSameText, canCreatePost, onApply, onClose } = props;
  const { assistant } = writing;
  const state = useStore(assistant.view);
  const cover = usePostCover(writing.cover, writing.textId, canCreatePost);
  const [showsImageTab, setShowsImageTab] = useState(false);
  const section = useRef<HTMLElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const instructionField = useRef<HTMLInputElement>(null);
  const { mode, applying } = state;

  useLayoutEffect(() => assistant.followComposer(composerText, isSameText), [assistant, composerText, isSameText]);
  useLayoutEffect(() => void body.current?.scrollTo(0, 0), [mode, showsImageTab]);
  useLayoutEffect(() => {
    // A new post begins with what it is to say, unless that is already being written below.
    const isBlank = !assistant.view.getState().composerText;
    const brief = isBlank && section.current?.querySelector<HTMLElement>("[open] > textarea");
    (brief || section.current)?.focus({ preventScroll: true });
    // No clean-up cancels it: a look into another chat must not cost an answer that is paid for.
    const firstRun = setTimeout(() => assistant.begin());
    return () => clearTimeout(firstRun);
  }, [assistant]);

  const isPost = mode === "post";
  const title = isPost ? "Черновик поста" : "Вариант сообщения";
  const hasCover = isPost && cover.isIncluded;
  const isCurrent = state.drafts[mode].result !== "" && !isStale(state);
  const settings = <AiSettings assistant={assistant} onCustomTone={() => instructionField.current?.focus()} />;
  const instructions = <InstructionForm assistant={assistant} ref={instructionField} />;

  function switchMode() {
    assistant.switchMode(isPost ? "text" : "post");
    setShowsImageTab(false);
  }

  async function apply() {
    const taken = await assistant.applyAiResult(({ result, baseComposerText }) =>
      onApply({ text: result, mode, cover: hasCover ? cover.image : undefined, baseComposerText }),
    );
    if (!taken) return;
    if (hasCover) cover.finish();
    if (section.current) onClose();
  }

  function close() {
    assistant.cancel();
    onClose();
  }

  /** Its button goes with the run, and the focus must not go with the button. */
  function cancel() {
    assistant.cancel();
    section.current?.focus({ preventScroll: true });
  }

  function handleKey(event: KeyboardEvent) {
    // Here the focus waits for the variant: one Enter takes it, the next one sends it.
    if (event.key === "Enter" && event.target === section.current && !isPost && !props.applyDisabled) {
      event.preventDefault();
      void apply();
    }
    if (event.key !== "Escape" || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    if (!applying) close();
  }

  return (
    <section ref={section} className="aiEditor" tabIndex={-1} aria-label={title} onKeyDown={handleKey}>
      <header>
        <h2>
          {!isPost && <SparkleGlyph size="small" />}
          {title}
        </h2>
        {canCreatePost && (
          <Button variant="quiet" size="small" disabled={applying} onClick={switchMode}>
            {isPost ? "Исправить текст" : "Создать пост"}
          </Button>
        )}
        <IconButton icon={CloseGlyph} label="Закрыть ИИ-редактор" disabled={applying} onClick={close} />
      </header>
      <div ref={body} className={classNames("aiBody scrolls", isPost && "aiPost")}>
        {isPost ? (
          <>
            <PostForm
              assistant={assistant}
              cover={cover}
              chatTitle={place.title}
              settings={settings}
              showsImageTab={showsImageTab}
              onTab={setShowsImageTab}
            />
            <PostPreview
              place={place}
              cover={hasCover ? cover.image : undefined}
              hasText={state.drafts.post.result !== ""}
              onReplaceCover={() => setShowsImageTab(true)}
            >
              <ResultEditor assistant={assistant} disabled={applying || showsImageTab} />
            </PostPreview>
          </>
        ) : (
          <>
            <div className={classNames("aiResult", isCurrent && "aiResult-current")}>
              <ResultEditor assistant={assistant} disabled={applying} />
            </div>
            <div className="aiTuning">
              {settings}
              {instructions}
            </div>
          </>
        )}
      </div>
      {isPost && !showsImageTab && instructions}
      <AiFooter
        assistant={assistant}
        awaitsCover={hasCover && !cover.image}
        applyDisabled={props.applyDisabled}
        onLeaveImageTab={showsImageTab ? () => setShowsImageTab(false) : undefined}
        onApply={apply}
        onCancel={cancel}
      />
    </section>
  );
}
