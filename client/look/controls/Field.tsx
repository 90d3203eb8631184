import { useId, type ComponentProps, type ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { AlertGlyph, ChevronDownGlyph } from "../icons/glyphs.ts";

interface FieldTexts {
  label: ReactNode;
  hint?: ReactNode;
  /** Says what to do, and takes the hint's place. */
  error?: ReactNode;
  /** Goes to the frame around label and control. */
  className?: string;
}

export interface ControlProps {
  id: string;
  className: string;
  "aria-invalid": true | undefined;
  "aria-describedby": string | undefined;
}

export function TextField({ label, hint, error, className, id, ...input }: FieldTexts & ComponentProps<"input">) {
  return <Field {...{ label, hint, error, className, id }}>{(control) => <input {...control} {...input} />}</Field>;
}

export function TextAreaField({ label, hint, error, className, id, ...area }: FieldTexts & ComponentProps<"textarea">) {
  return <Field {...{ label, hint, error, className, id }}>{(control) => <textarea {...control} {...area} />}</Field>;
}

export function SelectField({ label, hint, error, className, id, ...select }: FieldTexts & ComponentProps<"select">) {
  return (
    <Field {...{ label, hint, error, className, id }}>
      {(control) => (
        <span className="select">
          <select {...control} {...select} />
          <ChevronDownGlyph size="small" />
        </span>
      )}
    </Field>
  );
}

/** Label, hint and error around a control of any kind. */
export function Field({
  label,
  hint,
  error,
  className,
  id,
  children,
}: FieldTexts & { id?: string; children: (control: ControlProps) => ReactNode }) {
  const ownId = useId();
  const controlId = id ?? ownId;
  return (
    <div className={classNames("field", className)}>
      <label className="fieldLabel" htmlFor={controlId}>
        {label}
      </label>
      <DescribedControl id={controlId} hint={hint} error={error}>
        {children}
      </DescribedControl>
    </div>
  );
}

/** A control with its hint below it, or its error in the hint's place. */
export function DescribedControl({
  id,
  hint,
  error,
  children,
}: Pick<FieldTexts, "hint" | "error"> & { id: string; children: (control: ControlProps) => ReactNode }) {
  const noteId = `${id}-note`;
  return (
    <>
      {children({
        id,
        className: "input",
        "aria-invalid": error ? true : undefined,
        "aria-describedby": error || hint ? noteId : undefined,
      })}
      {error ? (
        <FieldError id={noteId}>{error}</FieldError>
      ) : (
        hint && (
          <span className="fieldHint" id={noteId}>
            {hint}
          </span>
        )
      )}
    </>
  );
}

export function FieldError({ id, children }: { id?: string; children: ReactNode }) {
  return (
    <span className="fieldError" id={id} role="alert">
      <AlertGlyph size="small" />
      {children}
    </span>
  );
}
