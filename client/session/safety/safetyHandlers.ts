import { apiListUserBlocks } from "../../core/endpoints/moderation.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { UserBlock } from "../../records/moderation.ts";
import { later } from "../../runtime/later.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../login.ts";
import type { SafetyActions } from "./safetyActions.ts";
import { blockListVersion, type ReportTarget, safetyState } from "./safetyState.ts";

export interface SafetyHandlers extends SafetyActions {
  openReportDialog(target: ReportTarget): void;
  closeReportDialog(): void;
  /** A failure leaves the list as it is and is told beside it. */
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

const actions = later(async () => (await import("./safetyActions.ts")).createSafetyActions);

export function createSafetyHandlers(app: AppRuntime): SafetyHandlers {
  const safety = app.slice(safetyState);
  const { submitReport, blockUser, unblockUser, rememberBlockedUser } = actions(app);
  return {
    submitReport,
    blockUser,
    unblockUser,
    rememberBlockedUser,
    openReportDialog: (reportTarget) => safety.set({ reportTarget }),
    closeReportDialog: () => safety.set({ reportTarget: null }),
    async reloadBlockedUsers() {
      const login = currentLogin(app);
      if (!login) return;
      const versions = app.resource(blockListVersion);
      const version = ++versions.now;
      safety.set({ blockedUsersError: "" });
      const outcome = await listAllBlocks(login.accessToken).then(
        (blockedUsers) => ({ blockedUsers }),
        (error: unknown) => ({ blockedUsersError: describeFailure(error, "Не удалось загрузить список.") }),
      );
      if (login.isCurrent() && version === versions.now) safety.set(outcome);
    },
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
