import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiSearchMessages } from "../../core/endpoints/search.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { currentSession, currentSessionKey, sessionGuard } from "../../session/sessionState.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { messageSearch, searchedText } from "./messageSearch.ts";

const PAUSE_MS = 250;
const MESSAGE_LIMIT = 6;

const currentText = (app: AppRuntime) => searchedText(app.slice(navigation).get().sidebarQuery);

export const searchFeature: Feature = {
  effects: [{ id: "searchMessages", inputs: (app) => [currentSessionKey(app), currentText(app)], run: searchMessages }],
};

function searchMessages(app: AppRuntime): (() => void) | undefined {
  const found = app.slice(messageSearch);
  const text = currentText(app);
  const token = currentSession(app)?.accessToken;
  if (!text || !token) return void found.set(messageSearch.initial());

  const replaced = new AbortController();
  const isCurrent = sessionGuard(app, replaced.signal);
  found.set({ sidebarSearchLoading: true });
  const timer = setTimeout(async () => {
    const outcome = await apiSearchMessages(token, text, {
      limit: MESSAGE_LIMIT,
      includeDiscussions: CHANNELS_ENABLED,
    }).then(
      ({ results }) => ({ sidebarMessageResults: results ?? [], searchFailed: false }),
      () => ({ sidebarMessageResults: [], searchFailed: true }),
    );
    if (isCurrent()) found.set({ ...outcome, sidebarSearchLoading: false });
  }, PAUSE_MS);
  return () => {
    clearTimeout(timer);
    replaced.abort();
  };
}
