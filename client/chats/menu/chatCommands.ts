import type { ChatMenuGroups } from "./ChatFacts.ts";
import { clearChat } from "./commands/clearChat.ts";
import { conferenceSettings } from "./commands/conferenceSettings.ts";
import { commentSettings } from "./commands/commentSettings.ts";
import { deleteSubmenu } from "./commands/deleteSubmenu.ts";
import { folderSubmenu } from "./commands/folderSubmenu.ts";
import { markUnread } from "./commands/markUnread.ts";
import { mute, unmute } from "./commands/notifications.ts";
import { openOrganiser } from "./commands/openOrganiser.ts";
import { pinSubmenu } from "./commands/pinSubmenu.ts";
import { removeFromFolder } from "./commands/removeFromFolder.ts";
import { renameThread } from "./commands/renameThread.ts";
import { addToSpace, removeFromSpace, removeFromSpaceFolder } from "./commands/spaceLinks.ts";

/** The menu of a row and of the chat's header, top to bottom. A line stands between two groups. */
export const CHAT_COMMANDS: ChatMenuGroups = [
  [openOrganiser, conferenceSettings, commentSettings, mute, unmute, markUnread],
  [pinSubmenu, folderSubmenu, removeFromFolder, removeFromSpaceFolder, addToSpace, removeFromSpace],
  [clearChat, deleteSubmenu],
];

/** The same for a branch or the comments of a post. */
export const DISCUSSION_COMMANDS: ChatMenuGroups = [[markUnread, renameThread]];
