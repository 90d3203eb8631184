import { Button } from "../../look/controls/Button.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { openRecapProfile } from "./openRecapProfile.ts";
import { useRecapDocument } from "./recapDocuments.ts";
import { RECAP_PARAMETER, recapAddress } from "./recapAddress.ts";
import { MeetingRecapViewer } from "./viewer/MeetingRecapViewer.tsx";

/** A recap that was opened by its link. */
export function RecapRoute() {
  const app = useApp();
  const { attachmentId: id, revision } = useSlice(recapAddress, (address) => address);
  const assetToken = useSlice(sessionState, ({ session }) => session?.accessToken ?? "");
  const { doc, settled } = useRecapDocument(/^[a-z\d-]+$/i.test(id) ? id : "", revision ?? "");

  function close() {
    const url = new URL(location.href);
    url.searchParams.delete(RECAP_PARAMETER);
    url.hash = "";
    history.replaceState(history.state, "", url);
    app.slice(recapAddress).set({ attachmentId: "" });
  }

  if (doc && (revision === null || revision === doc.revision)) {
    const file = { filename: `${doc.title}.md`, mime_type: "text/markdown", url: `/v1/attachments/${id}` };
    return (
      <MeetingRecapViewer
        key={doc.revision}
        doc={doc}
        attachment={{ id, kind: "file", size_bytes: 0, ...file }}
        assetToken={assetToken}
        onClose={close}
        onOpenProfile={(person) => {
          close();
          openRecapProfile(app, person);
        }}
      />
    );
  }
  return (
    <Dialog title="Итоги встречи" onClose={close} footer={<Button onClick={close}>Закрыть</Button>}>
      <p role="status">{settled ? "Итоги недоступны или ссылка относится к другой версии." : "Загружаем итоги…"}</p>
    </Dialog>
  );
}
