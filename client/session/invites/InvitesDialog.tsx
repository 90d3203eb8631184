import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { InvitesPanel } from "./InvitesPanel.tsx";
import { invitesState } from "./invitesState.ts";

export function InvitesDialog({ onClose }: { onClose(): void }) {
  const { invites } = useApp().do;
  const { invitesSummary, inviteGenerating, error } = useSlice(invitesState, (state) => state);
  return (
    <Dialog wide className="dialog-fullOnPhone" title="Инвайты" closeLabel="Закрыть" onClose={onClose}>
      <p>Создавайте invite-ссылки и смотрите, кто уже пришел в Велмо по вашему приглашению.</p>
      {error && <Banner variant="danger">{error}</Banner>}
      <InvitesPanel
        summary={invitesSummary}
        busy={inviteGenerating}
        onGenerate={() => void invites.createInviteAndReload()}
      />
    </Dialog>
  );
}
