import { currentLogin } from "../login.ts";
import { apiCreateInvite, apiListInvites } from "../../core/endpoints/contacts.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { invitesState } from "./invitesState.ts";

export interface InviteHandlers {
  loadInvitesSummary(): Promise<void>;
  createInviteAndReload(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    invites: InviteHandlers;
  }
}

const lastLoad = defineResource("invitesLoad", "account", () => ({ settled: Promise.resolve() }));

export function createInviteHandlers(app: AppRuntime): InviteHandlers {
  const invites = app.slice(invitesState);

  async function load() {
    const login = currentLogin(app);
    if (!login) return;
    try {
      const invitesSummary = await apiListInvites(login.accessToken);
      if (login.isCurrent()) invites.set({ invitesSummary, error: "" });
    } catch (error) {
      if (login.isCurrent()) invites.set({ error: describeFailure(error, "Не удалось загрузить приглашения") });
    }
  }

  const loadInvitesSummary = () => (app.resource(lastLoad).settled = load());

  return {
    loadInvitesSummary,
    async createInviteAndReload() {
      const login = currentLogin(app);
      const { account } = app;
      if (!login || invites.get().inviteGenerating) return;
      invites.set({ inviteGenerating: true, error: "" });
      try {
        await apiCreateInvite(login.accessToken);
        // Reads that overlap share one answer, and one that began earlier lacks the new invitation.
        await app.resource(lastLoad).settled;
        if (login.isCurrent()) await loadInvitesSummary();
      } catch (error) {
        if (login.isCurrent()) invites.set({ error: describeFailure(error, "Не удалось создать приглашение") });
      }
      if (app.account === account) invites.set({ inviteGenerating: false });
    },
  };
}
