import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp } from "../../runtime/context.ts";

/** Turns the group whose page is open into a channel. */
export function ChannelMigrationDialog({ onClose }: { onClose: () => void }) {
  const { groupActions } = useApp().do;
  const { saving, error, run } = useFormRequest("Не удалось сохранить изменения.");
  const convert = () => void run(() => groupActions.convertGroupToChannel().then(onClose));
  return (
    <ActionDialog
      role="alertdialog"
      title="Преобразовать группу в канал?"
      busy={saving}
      onClose={onClose}
      actions={
        <Button variant="primary" busy={saving} onClick={convert}>
          {saving ? "Сохранение…" : "Преобразовать в канал"}
        </Button>
      }
    >
      {error && <Banner variant="danger">{error}</Banner>}
      <p>
        Участники, история и ветки сохранятся. Публиковать смогут только администраторы, остальные участники смогут
        комментировать. Звонки будут отключены. Обратное преобразование недоступно.
      </p>
    </ActionDialog>
  );
}
