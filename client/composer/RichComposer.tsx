/*
 * Renders an editable field whose state lives in a ComposerController, while React draws what
 * surrounds it: placeholder, toolbar and mention picker. Props flow into the controller after each
 * commit, and its view store flows back through selectors that decide which of those pieces are
 * shown. Key and paste events go to their handlers in the capture phase, together with the
 * controller. The host gets that same controller through its ref.
 */
import {
  type MouseEvent,
  type Ref,
  useCallback,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useState,
} from "react";
import { useStore } from "zustand";
import { COMPOSER_INPUT_CLASS } from "../../shared/desktop/bridge.ts";
import { lazyExtra } from "../frame/layout/lazyView.tsx";
import { ComposerController, wantsToolbar } from "./ComposerController.ts";
import { handleComposerKey } from "./composerKeyboard.ts";
import { exitQuoteWithParagraph } from "./editing/blockRules.ts";
import { handleComposerPaste } from "./paste/composerPaste.ts";
import type { RichComposerHandle, RichComposerProps } from "./richComposerContract.ts";
import "./composerField.css";
import "./RichComposer.css";

// The keys work without either of them, and the next selection or "@" asks for the code again.
const FormatToolbar = lazyExtra(async () => (await import("./FormatToolbar.tsx")).FormatToolbar);
const MentionPicker = lazyExtra(async () => (await import("./mentions/MentionPicker.tsx")).MentionPicker);

/**
 * Rich text in place, Markdown towards the host. The toolbar and the mention picker float above the nearest
 * positioned ancestor, so that they clear whatever the host draws on top of the field.
 */
export function RichComposer({ ref, ...props }: RichComposerProps & { ref?: Ref<RichComposerHandle> }) {
  const { placeholder, disabled = false, mentionEnabled, documentKey, composerSyncKey = 0, pasteContextKey } = props;
  // The initializer runs on the first render only, so later props reach this controller through
  // setProps and not through the constructor.
  const [composer] = useState(() => new ComposerController(props));
  const pickerId = useId();
  const isEmpty = useStore(composer.view, (view) => view.isEmpty);
  const focused = useStore(composer.view, (view) => view.focused);
  const showsToolbar = useStore(composer.view, wantsToolbar);
  // With mentions turned off this stays null whatever the store holds, which closes the picker and
  // reports null to the host.
  const mentionQuery = useStore(composer.view, (view) => (mentionEnabled ? view.mentionQuery : null));

  // React detaches and reattaches a ref callback whenever its identity changes, so both are
  // memoized to keep a plain render from doing that to the live field.
  const attach = useCallback((element: HTMLDivElement) => composer.attach(element), [composer]);
  const frame = useCallback((element: HTMLDivElement) => trackFocus(element, composer), [composer]);
  useImperativeHandle(ref, () => composer, [composer]);
  // Has no dependency list, so it runs after every commit. It must stay above the next effect:
  // layout effects run in order, and that one reads composer.props.
  useLayoutEffect(() => composer.setProps(props));
  // A changed value alone does not reload the field. The host has to change a key as well, for
  // example composerSyncKey from 0 to 1 under the same documentKey.
  useLayoutEffect(() => {
    composer.loadSnapshot({ body: composer.props.value, mentions: composer.props.mentions });
  }, [composer, documentKey, composerSyncKey]);
  // The work sits in the cleanup, so it runs when pasteContextKey changes and on unmount, not on
  // mount.
  useEffect(() => () => composer.dropPendingWork(), [composer, pasteContextKey]);
  useEffect(() => composer.props.onMentionQueryChange?.(mentionQuery), [composer, mentionQuery]);

  /** A press below a trailing quote opens a line to go on writing in. */
  function pressBelowText(event: MouseEvent) {
    // A press on an element inside the field has a different target and keeps the browser's own
    // caret placement.
    if (disabled || event.button !== 0 || event.target !== event.currentTarget) return;
    if (!composer.tryRule(() => exitQuoteWithParagraph(true))) return;
    event.preventDefault();
    composer.focus();
  }

  return (
    <div ref={frame} className="composerRich">
      <div
        ref={attach}
        className={`composerField ${COMPOSER_INPUT_CLASS} scrolls`}
        contentEditable={!disabled}
        role="textbox"
        aria-multiline="true"
        aria-label={placeholder}
        aria-placeholder={placeholder}
        aria-disabled={disabled || undefined}
        aria-autocomplete={mentionEnabled ? "list" : undefined}
        tabIndex={disabled ? -1 : 0}
        spellCheck
        onKeyDownCapture={(event) => handleComposerKey(event.nativeEvent, composer)}
        onPasteCapture={(event) => handleComposerPaste(event.nativeEvent, composer)}
        onMouseDown={pressBelowText}
      />
      {isEmpty && (
        <div className="composerField composerRichPlaceholder" aria-hidden="true">
          {placeholder}
        </div>
      )}
      {focused && !disabled && showsToolbar && <FormatToolbar composer={composer} />}
      {focused && !disabled && mentionQuery !== null && (
        <MentionPicker id={pickerId} composer={composer} search={props} />
      )}
    </div>
  );
}

/** Not React's handlers: they are deaf while it commits, which is when a closing menu gives the focus back. */
function trackFocus(frame: HTMLElement, composer: ComposerController): () => void {
  const listening = new AbortController();
  const onCrossing = (event: FocusEvent) => {
    // Moving between the field and the toolbar stays inside the frame and is ignored. A null
    // relatedTarget is not contained, so it counts as a crossing.
    if (frame.contains(event.relatedTarget as Node | null)) return;
    const focused = event.type === "focusin";
    composer.view.setState({ focused, toolbarOpenedByKeyboard: false });
    composer.props.onFocusChange?.(focused);
  };
  frame.addEventListener("focusin", onCrossing, { signal: listening.signal });
  frame.addEventListener("focusout", onCrossing, { signal: listening.signal });
  // One abort removes both listeners; React calls this as the cleanup of the frame's ref.
  return () => listening.abort();
}
