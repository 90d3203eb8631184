import { CHANNELS_ENABLED } from "../../core/config/buildSettings.ts";
import { apiListFolders } from "../../core/endpoints/folders.ts";
import { apiListPublicChannels } from "../../core/endpoints/conversations.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { personalFolders, storeFolders, toChatFolder } from "./personalFolders.ts";

/** The channels that anyone in the user's spaces may join. */
export const publicChannels = defineSlice("publicChannels", "account", () => ({
  channels: [] as readonly ConversationSummary[],
}));

/** Never fails: what is held stays, and the next poll, reconnect or start asks again. */
export function refreshFoldersAndChannels(app: AppRuntime): Promise<unknown> {
  return Promise.all([refreshPersonalFolders(app), CHANNELS_ENABLED && loadPublicChannels(app)]);
}

export async function refreshPersonalFolders(app: AppRuntime): Promise<void> {
  const login = currentLogin(app);
  const before = app.slice(personalFolders).get();
  const reply = login && (await apiListFolders(login.accessToken).catch(() => null));
  if (!reply || !login?.isCurrent()) return;
  // The answer may not know of what the user has changed meanwhile.
  if (app.slice(personalFolders).get() !== before) return refreshPersonalFolders(app);
  storeFolders(app, () => reply.folders?.map(toChatFolder) ?? []);
}

async function loadPublicChannels(app: AppRuntime): Promise<void> {
  const login = currentLogin(app);
  const reply = login && (await apiListPublicChannels(login.accessToken).catch(() => null));
  if (!reply || !login?.isCurrent()) return;
  app.slice(publicChannels).set((held) => ({ channels: keepIfSame(held.channels, reply.channels ?? []) }));
}
