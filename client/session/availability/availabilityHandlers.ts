import { currentLogin } from "../login.ts";
import { apiClearOwnStatus, apiSetOwnStatus, type OwnStatusInput } from "../../core/endpoints/statuses.ts";
import type { OwnStatusReply } from "../../records/status.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { applyAvailabilityStatus } from "../record/sessionRecordRules.ts";
import { ownStatus } from "./ownStatus.ts";

export interface AvailabilityHandlers {
  openStatusEditor(): void;
  closeStatusEditor(): void;
  /** Closes the editor. Throws the server's refusal for the editor to show; so does the next. */
  saveUserStatus(status: OwnStatusInput): Promise<void>;
  resetUserStatus(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    availability: AvailabilityHandlers;
  }
}

export function createAvailabilityHandlers(app: AppRuntime): AvailabilityHandlers {
  const own = app.slice(ownStatus);
  const closeStatusEditor = () => own.set({ statusDialogOpen: false });

  async function change(request: (token: string) => Promise<OwnStatusReply>) {
    const login = currentLogin(app);
    if (!login) return;
    const reply = await request(login.accessToken);
    if (login.isCurrent()) handleStatusSaved(reply, login.accessToken);
  }

  function handleStatusSaved({ status, server_time }: OwnStatusReply, token: string) {
    if (status) app.do.session.updateSession((session) => applyAvailabilityStatus(session, token, status, server_time));
    closeStatusEditor();
  }

  return {
    openStatusEditor() {
      if (own.get().statusEditorEnabled) own.set({ statusDialogOpen: true });
    },
    closeStatusEditor,
    saveUserStatus: (status) => change((token) => apiSetOwnStatus(token, status)),
    resetUserStatus: () => change(apiClearOwnStatus),
  };
}

/** A dialog hands the focus back by itself, unless what had it has left the page meanwhile. */
export const statusDialogFocusEffect: Effect = {
  id: "availability.returnFocus",
  inputs: (app) => [app.slice(ownStatus).get().statusDialogOpen],
  run(app) {
    if (!app.slice(ownStatus).get().statusDialogOpen) return;
    return () => {
      if (document.activeElement !== document.body) return;
      const find = (selector: string) => document.querySelector<HTMLElement>(selector);
      (find(".profileStatusCard") ?? find(".railProfileButton"))?.focus();
    };
  },
};
