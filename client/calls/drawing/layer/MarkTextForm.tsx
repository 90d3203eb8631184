/*
 * Asks for the words of a text mark at the chosen place and hands them on trimmed, so blanks alone
 * count as empty.
 */
import type { FormEvent, Ref } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { type DrawingPoint, MAX_MARK_TEXT } from "../markRules.ts";

interface MarkTextFormProps {
  ref: Ref<HTMLFormElement>;
  point: DrawingPoint;
  /** Empty when there is nothing to write. */
  onWrite: (text: string) => void;
}

export function MarkTextForm({ ref, point, onWrite }: MarkTextFormProps) {
  function submit(event: FormEvent<HTMLFormElement>) {
    // Keeps the browser from sending the form and loading a page.
    event.preventDefault();
    onWrite(String(new FormData(event.currentTarget).get("text")).trim());
  }
  // Holds the form inside the drawing: at a share of 0.9 it stops where its own size still fits,
  // and never before 0.
  const within = (share: number, room: string) => `max(0px, min(${share * 100}%, 100% - ${room}))`;
  return (
    <form
      ref={ref}
      className="markTextForm"
      style={{ left: within(point.x, "var(--mark-text-width)"), top: within(point.y, "var(--mark-text-height)") }}
      onSubmit={submit}
    >
      <input name="text" aria-label="Текст пометки" maxLength={MAX_MARK_TEXT} autoComplete="off" autoFocus />
      <Button type="submit" variant="primary" size="small">
        Добавить
      </Button>
    </form>
  );
}
