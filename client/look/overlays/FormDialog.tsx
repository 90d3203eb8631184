import { useId, type ComponentProps, type SubmitEvent } from "react";
import { Button } from "../controls/Button.tsx";
import { ActionDialog } from "./ActionDialog.tsx";

interface FormDialogProps extends Omit<ComponentProps<typeof ActionDialog>, "actions"> {
  /** Stands above the fields. */
  text?: string;
  submitLabel: string;
  danger?: boolean;
  /** There is nothing to send yet. */
  incomplete?: boolean;
  onSubmit(): void;
}

/** An `ActionDialog` for a field or two, sent with the button or with Enter. */
export function FormDialog({ text, submitLabel, danger, incomplete, onSubmit, children, ...dialog }: FormDialogProps) {
  const formId = useId();
  const { busy } = dialog;

  function submit(event: SubmitEvent) {
    event.preventDefault();
    if (!busy && !incomplete) onSubmit();
  }

  return (
    <ActionDialog
      {...dialog}
      actions={
        <Button
          variant={danger ? "dangerSolid" : "primary"}
          type="submit"
          form={formId}
          busy={busy}
          disabled={incomplete}
        >
          {submitLabel}
        </Button>
      }
    >
      {text && <p>{text}</p>}
      <form id={formId} onSubmit={submit}>
        {children}
      </form>
    </ActionDialog>
  );
}
