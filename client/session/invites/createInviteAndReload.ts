import { apiCreateInvite } from "../../core/endpoints/contacts.ts";
import { apiListInvites } from "../../core/endpoints/startReads.ts";
import { createOnce, unansweredOf } from "../../core/requests/createOnce.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { InviteSummary } from "../../records/account.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../login.ts";
import { lastInvitesLoad } from "./inviteHandlers.ts";
import { invitesState } from "./invitesState.ts";

export async function createInviteAndReload(app: AppRuntime): Promise<void> {
  const invites = app.slice(invitesState);
  const login = currentLogin(app);
  const { account } = app;
  if (!login || invites.get().inviteGenerating) return;
  invites.set({ inviteGenerating: true, error: "" });
  try {
    // There are only a few, and none may go on a repeated press.
    await createOnce(unansweredOf(app, "invite"), {
      title: "",
      before: untitled(invites.get().invitesSummary),
      create: () => apiCreateInvite(login.accessToken),
      list: async () => untitled(await apiListInvites(login.accessToken)),
      adopt: async () => undefined,
    });
    // Reads that overlap share one answer, and one that began earlier lacks the new invitation.
    await app.resource(lastInvitesLoad).settled;
    if (login.isCurrent()) await app.do.invites.loadInvitesSummary();
  } catch (error) {
    const whatFailed = "Не удалось создать приглашение";
    const isShown = app.slice(navigation).get().sidePage === "invites";
    if (login.isCurrent() && isShown) invites.set({ error: describeFailure(error, whatFailed) });
    // The next look at the page reads it anew, and would not show it.
    else if (login.isCurrent()) app.do.status.showFailedAction(error, whatFailed);
  }
  if (app.account === account) invites.set({ inviteGenerating: false });
}

function untitled(summary: InviteSummary | null) {
  return (summary?.invites ?? []).map(({ id }) => ({ id, title: "" }));
}
