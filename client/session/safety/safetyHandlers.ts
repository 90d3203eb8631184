import { currentLogin, type Login } from "../login.ts";
import { apiBlockUser, apiCreateReport, apiListUserBlocks, apiUnblockUser } from "../../core/endpoints/moderation.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { askToConfirm, showAlert } from "../../look/overlays/questions.tsx";
import type { ReportReason, UserBlock } from "../../records/moderation.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { safetyState, type ReportTarget } from "./safetyState.ts";

export interface SafetyHandlers {
  openReportDialog(target: ReportTarget): void;
  closeReportDialog(): void;
  /** A failure leaves the dialog open with what was entered. */
  submitReport(reason: ReportReason, details: string): Promise<void>;
  /** Asks first. */
  blockUser(userId: string, name: string): Promise<void>;
  unblockUser(userId: string): Promise<void>;
  /** Never fails: the list then stays as it is. */
  reloadBlockedUsers(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    safety: SafetyHandlers;
  }
  interface Announcements {
    userBlocked: { userId: string };
  }
}

export function createSafetyHandlers(app: AppRuntime): SafetyHandlers {
  const safety = app.slice(safetyState);
  const alert = (title: string) => void showAlert({ title, signal: app.account?.signal });
  // Rises with each load and each change, so that a slow load never brings back an older list.
  let listVersion = 0;
  let lastReport = { content: "", clientRequestId: "" };

  /** Tells whether the request succeeded for a person who is still there. */
  async function attempt(login: Login, request: (token: string) => Promise<unknown>, failureText: string) {
    try {
      await request(login.accessToken);
      return login.isCurrent();
    } catch (error) {
      if (login.isCurrent()) alert(describeFailure(error, failureText));
      return false;
    }
  }

  /** A repeat keeps its id: the server may have taken the report whose answer was lost. */
  function requestIdOf(report: object): string {
    const content = JSON.stringify(report);
    if (content !== lastReport.content) lastReport = { content, clientRequestId: newClientRequestId() };
    return lastReport.clientRequestId;
  }

  function replaceBlock(userId: string, ...entries: UserBlock[]) {
    listVersion++;
    safety.set(({ blockedUsers }) => ({
      blockedUsers: [...entries, ...blockedUsers.filter(({ user }) => user.user_id !== userId)],
    }));
  }

  async function reloadBlockedUsers() {
    const login = currentLogin(app);
    const version = ++listVersion;
    const blockedUsers = login && (await listAllBlocks(login.accessToken).catch(() => null));
    if (blockedUsers && login.isCurrent() && version === listVersion) safety.set({ blockedUsers });
  }

  return {
    openReportDialog(reportTarget) {
      lastReport.content = "";
      safety.set({ reportTarget });
    },
    closeReportDialog: () => safety.set({ reportTarget: null }),

    async submitReport(reason, details) {
      const login = currentLogin(app);
      const { account } = app;
      const { reportTarget, reportSubmitting } = safety.get();
      if (!login || !reportTarget || reportSubmitting) return;
      safety.set({ reportSubmitting: true });
      const report = { ...reportTarget, reason, details: details.trim() };
      const request = { ...report, clientRequestId: requestIdOf(report) };
      const sent = await attempt(login, (token) => apiCreateReport(token, request), "Не удалось отправить жалобу.");
      if (app.account === account) safety.set({ reportSubmitting: false });
      if (!sent) return;
      safety.set({ reportTarget: null });
      alert("Жалоба отправлена");
    },

    async blockUser(userId, name) {
      const { detailsPanel } = app.slice(navigation).get();
      const agreed = await askToConfirm({
        title: `Заблокировать ${name || "пользователя"}?`,
        confirmLabel: "Заблокировать",
        danger: true,
        signal: app.account?.signal,
      });
      const login = agreed && currentLogin(app);
      if (!login) return;
      if (!(await attempt(login, (token) => apiBlockUser(token, userId), "Не удалось заблокировать пользователя.")))
        return;
      replaceBlock(userId, { user: { user_id: userId, display_name: name }, created_at: new Date().toISOString() });
      void reloadBlockedUsers();
      announce(app, "userBlocked", { userId });
      if (app.slice(navigation).get().detailsPanel === detailsPanel) app.do.navigation.closeDetailsPanel();
    },

    async unblockUser(userId) {
      const login = currentLogin(app);
      const request = (token: string) => apiUnblockUser(token, userId);
      if (login && (await attempt(login, request, "Не удалось разблокировать пользователя."))) replaceBlock(userId);
    },

    reloadBlockedUsers,
  };
}

/** Every page: someone who is not in the list could never be unblocked. */
async function listAllBlocks(token: string): Promise<UserBlock[]> {
  const blocks: UserBlock[] = [];
  const asked = new Set<string>();
  for (let cursor = ""; !asked.has(cursor);) {
    asked.add(cursor);
    const page = await apiListUserBlocks(token, cursor);
    blocks.push(...(page.blocks ?? []));
    cursor = page.next_cursor ?? "";
  }
  return blocks;
}
