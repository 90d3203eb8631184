import { type ComponentProps, type ReactNode, type SyntheticEvent, useEffect, useRef } from "react";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { Button } from "../../../look/controls/Button.tsx";
import { TextField } from "../../../look/controls/Field.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import { useSlice } from "../../../runtime/context.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import type { SignInStep } from "../../sessionState.ts";
import { signInStepHint } from "../stepTexts.ts";

interface StepFormProps {
  step: SignInStep;
  heading: string;
  onSubmit(): unknown;
  children: ReactNode;
}

/** What all steps share: heading, status, error, and a focus that stands where the next thing has to be typed. */
export function StepForm({ step, heading, onSubmit, children }: StepFormProps) {
  const busy = useSlice(statusLine, (line) => line.busy);
  const statusText = useSlice(statusLine, (line) => line.statusText);
  const form = useRef<HTMLFormElement>(null);

  // A control that is disabled while the request runs drops the focus, and an area around it may have caught it.
  useEffect(() => {
    if (busy) return;
    const focused = document.activeElement;
    // A refused code is typed anew, not added to.
    if (focused instanceof HTMLInputElement && focused.inputMode === "numeric") return focused.select();
    if (focused && !focused.matches("body, [tabindex='-1'], [type=submit]")) return;
    const fields = Array.from(form.current?.querySelectorAll<HTMLInputElement>("input.input") ?? []);
    const field = fields.find(({ value }) => value === "") ?? fields.at(-1);
    field?.focus();
    if (field?.inputMode === "numeric") field.select();
    else field?.setSelectionRange(field.value.length, field.value.length);
  }, [busy]);

  function submitSignInStep(event: SyntheticEvent) {
    event.preventDefault();
    if (!busy) onSubmit();
  }

  return (
    <form ref={form} className="signInStep" noValidate aria-busy={busy} onSubmit={submitSignInStep}>
      <StepHeader heading={heading} status={statusText || signInStepHint(step)} />
      {children}
    </form>
  );
}

/** With the reason why the last attempt, or the session before it, has failed. */
export function StepHeader({ heading, status }: { heading: string; status: string }) {
  const errorText = useSlice(statusLine, (line) => line.errorText);
  return (
    <>
      <h1>{heading}</h1>
      <p role="status">{status}</p>
      {errorText && <Banner variant="danger">{describeFailure(errorText, "Не удалось войти")}</Banner>}
    </>
  );
}

export function SubmitButton({ children }: { children: ReactNode }) {
  const busy = useSlice(statusLine, (line) => line.busy);
  return (
    <Button type="submit" variant="primary" size="large" busy={busy}>
      {children}
    </Button>
  );
}

/** A further action of a step; none can be taken while a request runs. */
export function StepButton({ disabled, ...button }: ComponentProps<typeof Button>) {
  const busy = useSlice(statusLine, (line) => line.busy);
  return <Button disabled={busy || disabled} {...button} />;
}

export function CodeField({ label, value, onChange }: { label: string; value: string; onChange(code: string): void }) {
  return (
    <TextField
      className="signInCode"
      label={label}
      inputMode="numeric"
      autoComplete="one-time-code"
      placeholder="000000"
      autoFocus
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}
