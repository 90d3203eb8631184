import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { createInviteAndReload } from "./createInviteAndReload.ts";
import { InvitesPanel } from "./InvitesPanel.tsx";
import { invitesState } from "./invitesState.ts";

export function InvitesOverlay() {
  const app = useApp();
  const { invitesSummary, inviteGenerating, error } = useSlice(invitesState, (state) => state);
  return (
    <Dialog
      wide
      className="dialog-fullOnPhone"
      title="Инвайты"
      closeLabel="Закрыть"
      onClose={app.do.invites.toggleInvitesPage}
    >
      <p>Создавайте invite-ссылки и смотрите, кто уже пришел в Велмо по вашему приглашению.</p>
      {error && <Banner variant="danger">{error}</Banner>}
      <InvitesPanel
        summary={invitesSummary}
        busy={inviteGenerating}
        onGenerate={() => void createInviteAndReload(app)}
      />
    </Dialog>
  );
}
