import type { Space } from "../../records/space.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { contactBook, type ContactsByUserId } from "../../session/contacts/contactBook.ts";
import { currentSession, sessionState } from "../../session/sessionState.ts";
import { personalFolders, type FolderIdsByChat } from "../folders/personalFolders.ts";
import { spaceList } from "../list/conversationList.ts";
import { serviceQueues, type QueueArchives } from "../serviceQueues/serviceQueues.ts";
import { spaceFolders, type SpaceFoldersByChat } from "../spaceFolders/spaceFolders.ts";

/** What the names, pictures and lists of chats depend on besides the chats themselves. */
export interface UserFacts {
  readonly userId: string;
  readonly accessToken: string;
  readonly contacts: ContactsByUserId;
  readonly spaces: readonly Space[];
  readonly folderIdsByChat: FolderIdsByChat;
  readonly spaceFoldersByChat: SpaceFoldersByChat;
  readonly queueArchives: QueueArchives;
  readonly hideThreadsFromChatLists: boolean;
}

const lastUserFacts = defineResource("lastUserFacts", "account", () => ({ value: null as UserFacts | null }));

/** The same object for as long as nothing in it changes. */
export function userFactsOf(app: AppRuntime): UserFacts {
  const session = currentSession(app);
  const me: UserFacts = {
    userId: session?.user.id ?? "",
    accessToken: session?.accessToken ?? "",
    contacts: app.slice(contactBook).get().contactsByUserId,
    spaces: app.slice(spaceList).get().spaces,
    folderIdsByChat: app.slice(personalFolders).get().folderIdsByChat,
    spaceFoldersByChat: app.slice(spaceFolders).get().foldersByChat,
    queueArchives: app.slice(serviceQueues).get().archives,
    hideThreadsFromChatLists: Boolean(session?.hideThreadsFromChatLists),
  };
  const last = app.resource(lastUserFacts);
  const held = last.value;
  if (held && (Object.keys(me) as (keyof UserFacts)[]).every((name) => held[name] === me[name])) return held;
  return (last.value = me);
}

export function useUserFacts(): UserFacts {
  const app = useApp();
  const select = () => userFactsOf(app);
  useSlice(contactBook, select);
  useSlice(spaceList, select);
  useSlice(personalFolders, select);
  useSlice(spaceFolders, select);
  useSlice(serviceQueues, select);
  return useSlice(sessionState, select);
}
