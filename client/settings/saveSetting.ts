import { describeFailure } from "../core/requests/networkErrors.ts";
import type { OwnProfile, SessionSettings } from "../records/session.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { defineSlice } from "../runtime/slice.ts";
import { currentLogin } from "../session/login.ts";
import { settingsOfProfile, withSettings } from "../session/record/sessionRecordRules.ts";
import { currentSession } from "../session/sessionState.ts";

/** Which kinds of settings are being saved. A change of the same kind meanwhile is ignored, not queued. */
export const settingsBusy = defineSlice("settingsBusy", "account", () => ({
  appearanceBusy: false,
  videoEffectBusy: false,
  photoBusy: false,
}));

type Changes = Partial<SessionSettings>;

interface SettingSave {
  flag: keyof ReturnType<typeof settingsBusy.initial>;
  failureText: string;
  /** `shown` is in force at once; `previous` returns when the server refuses it. */
  optimistic?: { shown: Changes; previous: Changes };
  /** Resolves to what the server has confirmed. */
  request(accessToken: string): Promise<Changes>;
}

/** Every outcome goes to the session as it is by then: its tokens and other settings may have changed. */
export async function saveSetting(app: AppRuntime, { flag, failureText, optimistic, request }: SettingSave) {
  const login = currentLogin(app);
  const { account } = app;
  const busy = app.slice(settingsBusy);
  if (!login || busy.get()[flag]) return;
  const apply = (changes: Changes) => app.do.session.updateSession((latest) => withSettings(latest, changes));

  busy.set({ [flag]: true });
  app.do.status.setErrorText("");
  try {
    if (optimistic) apply(optimistic.shown);
    const confirmed = await request(login.accessToken);
    if (login.isCurrent()) apply(confirmed);
  } catch (error) {
    if (!login.isCurrent()) return;
    if (optimistic) apply(optimistic.previous);
    app.do.status.setErrorText(describeFailure(error, failureText));
  } finally {
    if (app.account === account) busy.set({ [flag]: false });
  }
}

export function settingsOfReply(app: AppRuntime, reply: OwnProfile): Changes {
  return settingsOfProfile(currentSession(app)?.user ?? reply.user, reply);
}
