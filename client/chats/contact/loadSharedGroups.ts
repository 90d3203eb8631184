import { hasServiceState } from "../../conversations/display/serviceChats.ts";
import { apiListSharedGroups } from "../../core/endpoints/contacts.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { sharedGroups } from "./sharedGroups.ts";

/** Never fails: the list then stays as it was, or is empty. */
export async function loadSharedGroups(app: AppRuntime, userId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const reply = await apiListSharedGroups(login.accessToken, userId).catch(() => null);
  if (!login.isCurrent()) return;
  // Colleagues share the clients of their queues, too.
  const groups = reply?.groups?.filter((group) => !hasServiceState(group));
  app.slice(sharedGroups).set(({ sharedGroupsByUser: held }) => ({
    sharedGroupsByUser: { ...held, [userId]: (reply ? groups : held[userId]) ?? [] },
  }));
}
