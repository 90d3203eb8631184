import { createRoot } from "react-dom/client";
import { Button } from "../controls/Button.tsx";
import { Dialog } from "./Dialog.tsx";

export interface Statement {
  title: string;
  text?: string;
  confirmLabel?: string;
  /** Takes the dialog away as if it had been declined: pass the login's signal. */
  signal?: AbortSignal;
}

export interface Question extends Statement {
  cancelLabel?: string;
  /** Something is lost: the button is red, and the focus starts on the way out. */
  danger?: boolean;
}

/** The page's own `confirm`: the question in the title, the consequences in the text, the action on the button. */
export function askToConfirm({
  confirmLabel = "Продолжить",
  cancelLabel = "Отмена",
  ...question
}: Question): Promise<boolean> {
  return ask({ ...question, confirmLabel, cancelLabel });
}

/** The page's own `alert`. */
export async function showAlert({ confirmLabel = "Понятно", ...statement }: Statement): Promise<void> {
  await ask({ ...statement, confirmLabel });
}

function ask({ title, text, confirmLabel, cancelLabel, danger, signal }: Question): Promise<boolean> {
  if (signal?.aborted) return Promise.resolve(false);
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const root = createRoot(document.createElement("div"));
  const decline = () => resolve(false);
  signal?.addEventListener("abort", decline);

  root.render(
    <Dialog
      role="alertdialog"
      title={title}
      onClose={decline}
      footer={
        <>
          {cancelLabel && (
            <Button variant="quiet" onClick={decline}>
              {cancelLabel}
            </Button>
          )}
          <Button
            variant={danger ? "dangerSolid" : "primary"}
            data-autofocus={danger ? undefined : ""}
            onClick={() => resolve(true)}
          >
            {confirmLabel}
          </Button>
        </>
      }
    >
      {text && <p className="questionText">{text}</p>}
    </Dialog>,
  );

  return promise.finally(() => {
    signal?.removeEventListener("abort", decline);
    root.unmount();
  });
}
