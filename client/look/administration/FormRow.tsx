import { useId, type ComponentProps, type ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { DescribedControl, FieldError, type ControlProps } from "../controls/Field.tsx";
import { ChevronDownGlyph, LockGlyph } from "../icons/glyphs.ts";
import "./kit.css";

interface RowTexts {
  label: ReactNode;
  hint?: ReactNode;
  /** Says what to do. */
  error?: ReactNode;
  /** The name stands above the control. */
  stacked?: boolean;
}

/** One setting: its name at the left, its control at the right. The error takes the hint's place under the control. */
export function FormRow({
  label,
  hint,
  error,
  stacked,
  children,
}: RowTexts & { children(control: ControlProps): ReactNode }) {
  const id = useId();
  return (
    <div className={classNames("formRow", stacked && "formRow-stacked")}>
      <label className="formLabel" htmlFor={id}>
        {label}
      </label>
      <span className="formControl">
        <DescribedControl id={id} hint={hint} error={error}>
          {children}
        </DescribedControl>
      </span>
    </div>
  );
}

export function InputRow({ label, hint, error, stacked, ...input }: RowTexts & ComponentProps<"input">) {
  return <FormRow {...{ label, hint, error, stacked }}>{(control) => <input {...control} {...input} />}</FormRow>;
}

/** Children are the options. */
export function OptionsRow({ label, hint, error, stacked, ...select }: RowTexts & ComponentProps<"select">) {
  return (
    <FormRow {...{ label, hint, error, stacked }}>
      {(control) => (
        <span className="select">
          <select {...control} {...select} />
          <ChevronDownGlyph size="small" />
        </span>
      )}
    </FormRow>
  );
}

/** Several controls under one name. The hint stands under that name. */
export function FormGroup({ label, hint, error, stacked, children }: RowTexts & { children: ReactNode }) {
  const id = useId();
  return (
    <div className={classNames("formRow", stacked && "formRow-stacked")} role="group" aria-labelledby={id}>
      <span className="formLabel">
        <span id={id}>{label}</span>
        {hint && <small>{hint}</small>}
      </span>
      <div className="formControl">
        {children}
        {error && <FieldError>{error}</FieldError>}
      </div>
    </div>
  );
}

/** Written and never read back, so it has a lock and no eye. `stored`: the server holds one already. */
export function SecretInput({ stored, ...input }: ComponentProps<"input"> & { stored?: boolean }) {
  return (
    <span className={classNames("secretField", stored && "secretField-stored")}>
      <LockGlyph size="small" />
      <input className="input" {...input} type="password" autoComplete="new-password" spellCheck={false} />
    </span>
  );
}

/** A read-only value that selects itself. `once`: it will not be shown again. */
export function CopyValue({ once, ...input }: ComponentProps<"input"> & { once?: boolean }) {
  return (
    <input
      {...input}
      className={classNames("copyValue", once && "copyValue-once")}
      readOnly
      autoComplete="off"
      onFocus={(event) => event.target.select()}
    />
  );
}
