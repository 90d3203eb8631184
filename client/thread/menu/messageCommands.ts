import { startDiscussion } from "../discussion/discussionCommands.ts";
import { forward } from "../forwarding/forwardCommands.ts";
import { edit, quote, reply, resend } from "./commands/answering.ts";
import { copyLink, copyLinkToMessage, copyText } from "./commands/copying.ts";
import { download } from "./commands/download.ts";
import { notes } from "./commands/notes.tsx";
import { markUnread, pin, select } from "./commands/organising.ts";
import { readers } from "./commands/readers.tsx";
import { deleteForAll, deleteForMe, report } from "./commands/removing.ts";
import type { MessageCommand, MessageFacts, MessageMenuView } from "./messageFacts.ts";

type Entry = MessageCommand | MessageMenuView;

/** The menu of a message, from the top, with a line between its groups. */
const MESSAGE_COMMANDS: readonly (readonly Entry[])[] = [
  [resend, reply, startDiscussion, readers, copyText, copyLinkToMessage, copyLink, quote, edit, download],
  [notes],
  [pin, forward, markUnread, select],
  [report, deleteForMe, deleteForAll],
];

/** No group is empty. A key names an entry's place in the table, so it stays when a neighbour goes. */
export function offeredCommands(facts: MessageFacts): { key: string; entry: Entry }[][] {
  return MESSAGE_COMMANDS.map((group, row) =>
    group.flatMap((entry, place) => (entry.isOffered(facts) ? { key: `${row}:${place}`, entry } : [])),
  ).filter((group) => group.length > 0);
}
