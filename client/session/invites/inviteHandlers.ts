import { currentLogin } from "../login.ts";
import { apiListInvites } from "../../core/endpoints/startReads.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { invitesState } from "./invitesState.ts";

export interface InviteHandlers {
  toggleInvitesPage(): void;
  loadInvitesSummary(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    invites: InviteHandlers;
  }
}

export const lastInvitesLoad = defineResource("invitesLoad", "account", () => ({ settled: Promise.resolve() }));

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

  const loadInvitesSummary = () => (app.resource(lastInvitesLoad).settled = load());

  return {
    toggleInvitesPage() {
      app.slice(navigation).set(({ sidePage }) => ({ sidePage: sidePage === "invites" ? null : "invites" }));
    },
    loadInvitesSummary,
  };
}
