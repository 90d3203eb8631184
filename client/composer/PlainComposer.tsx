import { type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from "react";
import type { ComposerFieldHandle } from "../conversations/drafts/composerState.ts";
import type { RichComposerProps } from "./richComposerContract.ts";
import "./composerField.css";

/** Holds the editor's place, as a field of bare Markdown, until its code has arrived: no early key is lost. */
export function PlainComposer({ ref, ...props }: RichComposerProps & { ref?: Ref<ComposerFieldHandle> }) {
  const { value, mentions, documentKey, composerSyncKey, placeholder, disabled } = props;
  const field = useRef<HTMLTextAreaElement>(null);

  /** A mention counts only as long as its text stays where it was. */
  function report(body: string) {
    const kept = mentions.filter(({ start, end }) => body.slice(start, end) === value.slice(start, end));
    props.onChange({ body, mentions: kept });
  }

  useLayoutEffect(() => {
    if (field.current) field.current.value = value;
  }, [value, documentKey, composerSyncKey]);

  useImperativeHandle(ref, () => ({
    focus: () => field.current?.focus({ preventScroll: true }),
    appendQuote(text) {
      if (!field.current) return;
      field.current.value = `${field.current.value}\n\n${text.replace(/^/gm, "> ")}\n\n`.trimStart();
      report(field.current.value);
    },
    insertText(text) {
      if (!field.current) return;
      field.current.setRangeText(text, field.current.selectionStart, field.current.selectionEnd, "end");
      report(field.current.value);
    },
    replaceContent(snapshot) {
      if (field.current) field.current.value = snapshot.body;
      props.onChange(snapshot);
    },
  }));

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Enter" && !event.shiftKey && props.canSubmit) props.onSubmit();
    else if (event.key === "Escape" && props.canCancelEdit) props.onCancelEdit?.();
    else return;
    event.preventDefault();
  }

  return (
    <textarea
      ref={field}
      className="composerField composerPlainInput scrolls"
      rows={1}
      aria-label={placeholder}
      placeholder={placeholder}
      disabled={disabled}
      onChange={(event) => report(event.target.value)}
      onKeyDown={onKeyDown}
    />
  );
}
