import { Button } from "../../look/controls/Button.tsx";
import { useApp } from "../../runtime/context.ts";
import { deleteEntry } from "./telephonyActions.ts";

interface DeleteButtonProps {
  kind: Parameters<typeof deleteEntry>[1];
  id: string;
  busy: boolean;
}

export function DeleteButton({ kind, id, busy }: DeleteButtonProps) {
  const app = useApp();
  return (
    <Button
      variant="quiet"
      size="small"
      className="button-loses"
      disabled={busy}
      onClick={() => void deleteEntry(app, kind, id)}
    >
      Удалить
    </Button>
  );
}
