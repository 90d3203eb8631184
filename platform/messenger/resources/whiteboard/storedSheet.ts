import { type Drawing, EMPTY_DRAWING } from "../../../../client/calls/drawing/drawingReducer.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";

/** What was drawn in one meeting. */
export interface StoredSheet {
  id: string;
  creator: User;
  drawing: Drawing;
  allowOthers: boolean;
  revision: number;
  /** Those that were applied: a client that got no answer sends its action again. */
  operations: Set<string>;
  /** Its picture is in the chat, or there was nothing to show. */
  filed?: boolean;
}

/** By the id of the meeting. */
export function storedSheets(messenger: Messenger): Map<string, StoredSheet> {
  return messenger.keep("whiteboards", () => new Map<string, StoredSheet>());
}

export function newSheet(id: string, creator: User): StoredSheet {
  return { id, creator, drawing: EMPTY_DRAWING, allowOthers: true, revision: 1, operations: new Set() };
}
