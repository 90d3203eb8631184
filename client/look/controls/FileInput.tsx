import type { ChangeEvent, ComponentProps } from "react";

interface FileInputProps extends Omit<ComponentProps<"input">, "type" | "onChange"> {
  /** Left out where the label around it, or the button that clicks it, has the words. */
  label?: string;
  onFile: (file: File) => void;
}

/** Never seen: it stands inside a label, or is `hidden` and clicked by a button. */
export function FileInput({ label, onFile, ...input }: FileInputProps) {
  function take({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    // Emptied, so that choosing the same file again is a change too.
    target.value = "";
    if (file) onFile(file);
  }
  return <input type="file" className="srOnly" aria-label={label} onChange={take} {...input} />;
}
