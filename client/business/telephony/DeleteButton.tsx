import { Button } from "../../look/controls/Button.tsx";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { useApp } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { deleteEntry } from "./telephonyActions.ts";

interface DeleteButtonProps {
  kind: Parameters<typeof deleteEntry>[1];
  id: string;
  /** By which the question speaks of it. */
  name: string;
  busy: boolean;
}

const KINDS = {
  account: "SIP-аккаунт",
  trunk: "SIP-транк",
  binding: "привязку номера",
  extension: "добавочный номер",
};

export function DeleteButton({ kind, id, name, busy }: DeleteButtonProps) {
  const app = useApp();

  async function remove() {
    const isConfirmed = await askToConfirm({
      title: `Удалить ${KINDS[kind]} «${name}»?`,
      confirmLabel: "Удалить",
      danger: true,
      signal: loginSignal(app),
    });
    if (isConfirmed) await deleteEntry(app, kind, id);
  }

  return (
    <Button variant="quiet" size="small" className="button-loses" disabled={busy} onClick={() => void remove()}>
      Удалить
    </Button>
  );
}
