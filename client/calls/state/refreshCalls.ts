import { apiListCalls } from "../../core/endpoints/calls.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { callActions, calls, isLiveCall } from "./callState.ts";

/** Never fails: the calls then stay as they were until the next reading. */
export async function refreshCalls(app: AppRuntime, signal?: AbortSignal): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const actions = app.resource(callActions);
  const generation = actions.callActionGeneration;
  const isCurrent = () => login.isCurrent() && actions.callActionGeneration === generation;
  try {
    const rows = (await apiListCalls(login.accessToken, signal)).calls ?? [];
    if (!isCurrent()) return;
    const { callHistory, callsById } = app.slice(calls).get();
    if (JSON.stringify(rows) !== JSON.stringify(callHistory)) app.slice(calls).set({ callHistory: rows });
    if (rows.some((row) => isLiveCall(row) || row.call_id in callsById)) {
      await (await import("./callIntake.ts")).reconcileCalls(app, rows, { ...login, isCurrent });
    }
  } catch (error) {
    if (!signal?.aborted) console.debug("[calls] the list was not read", error);
  }
}
