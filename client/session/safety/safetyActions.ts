import { apiBlockUser, apiCreateReport, apiUnblockUser } from "../../core/endpoints/moderation.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { askToConfirm, showAlert } from "../../look/overlays/questions.tsx";
import type { ReportReason, UserBlock } from "../../records/moderation.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, type Login, loginSignal } from "../login.ts";
import { blockListVersion, type ReportTarget, safetyState } from "./safetyState.ts";

export interface SafetyActions {
  /** A failure leaves the dialog open with what was entered. */
  submitReport(reason: ReportReason, details: string): Promise<void>;
  /** Asks first. */
  blockUser(userId: string, name: string): Promise<void>;
  unblockUser(userId: string): Promise<void>;
  /** For a block that the server has confirmed: it shows at once, before the list is read again. */
  rememberBlockedUser(userId: string, name: string): Promise<void>;
}

export function createSafetyActions(app: AppRuntime): SafetyActions {
  const safety = app.slice(safetyState);
  const alert = (title: string) => void showAlert({ title, signal: loginSignal(app) });
  let lastReport = { target: null as ReportTarget | null, content: "", clientRequestId: "" };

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

  /** A repeat from the same dialog keeps its id: the server may have taken the report whose answer was lost. */
  function requestIdOf(target: ReportTarget, report: object): string {
    const content = JSON.stringify(report);
    if (target !== lastReport.target || content !== lastReport.content) {
      lastReport = { target, content, clientRequestId: newClientRequestId() };
    }
    return lastReport.clientRequestId;
  }

  function replaceBlock(userId: string, ...entries: UserBlock[]) {
    app.resource(blockListVersion).now++;
    safety.set(({ blockedUsers }) => ({
      blockedUsers: [...entries, ...(blockedUsers ?? []).filter(({ user }) => user.user_id !== userId)],
    }));
  }

  function rememberBlockedUser(userId: string, name: string) {
    replaceBlock(userId, { user: { user_id: userId, display_name: name }, created_at: new Date().toISOString() });
    return app.do.safety.reloadBlockedUsers();
  }

  return {
    async submitReport(reason, details) {
      const login = currentLogin(app);
      const { account } = app;
      const { reportTarget, reportSubmitting } = safety.get();
      if (!login || !reportTarget || reportSubmitting) return;
      safety.set({ reportSubmitting: true });
      const report = { ...reportTarget, reason, details: details.trim() };
      const request = { ...report, clientRequestId: requestIdOf(reportTarget, report) };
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
        text: "Этот человек не сможет писать и звонить вам.",
        confirmLabel: "Заблокировать",
        danger: true,
        signal: loginSignal(app),
      });
      const login = agreed && currentLogin(app);
      if (!login) return;
      const request = (token: string) => app.do.status.whileBusy(() => apiBlockUser(token, userId));
      if (!(await attempt(login, request, "Не удалось заблокировать пользователя."))) return;
      void rememberBlockedUser(userId, name);
      announce(app, "userBlocked", { userId });
      if (app.slice(navigation).get().detailsPanel === detailsPanel) app.do.navigation.closeDetailsPanel();
      app.do.status.setNotice(
        "Пользователь заблокирован. Снять блокировку можно в профиле, в разделе «Аккаунт и безопасность».",
      );
    },

    async unblockUser(userId) {
      const login = currentLogin(app);
      const request = (token: string) => apiUnblockUser(token, userId);
      if (login && (await attempt(login, request, "Не удалось разблокировать пользователя."))) replaceBlock(userId);
    },

    rememberBlockedUser,
  };
}
