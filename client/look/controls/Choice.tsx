import { useId, type ComponentProps, type ReactNode } from "react";
import { classNames } from "../classNames.ts";

interface ChoiceProps extends Omit<ComponentProps<"input">, "type" | "onChange" | "children"> {
  label: ReactNode;
  hint?: ReactNode;
  onChange: (checked: boolean) => void;
}

export function Switch(props: ChoiceProps) {
  return <Choice type="checkbox" role="switch" {...props} />;
}

export function Checkbox(props: ChoiceProps) {
  return <Choice type="checkbox" {...props} />;
}

export function Radio(props: ChoiceProps) {
  return <Choice type="radio" {...props} />;
}

function Choice({ label, hint, onChange, className, ...input }: ChoiceProps & { type: "checkbox" | "radio" }) {
  const id = useId();
  const isSwitch = input.role === "switch";
  const text = <span id={`${id}-label`}>{label}</span>;
  return (
    <label className={classNames("choice", isSwitch && "choice-switch", className)}>
      {isSwitch && text}
      <input
        aria-labelledby={`${id}-label`}
        aria-describedby={hint ? `${id}-hint` : undefined}
        onChange={(event) => onChange(event.target.checked)}
        {...input}
      />
      {!isSwitch && text}
      {hint && <small id={`${id}-hint`}>{hint}</small>}
    </label>
  );
}
