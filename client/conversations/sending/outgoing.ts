import { ApiRequestError, hasErrorStatus, UnsendableError } from "../../core/requests/ApiRequestError.ts";
import type { Mention, Message, MessageGif, MessagePart, Sticker } from "../../records/message.ts";

/** A poll as its author wrote it. Its settings travel along unread. */
export interface OutgoingPoll {
  question: string;
  options: readonly string[];
}

export type OutgoingContent =
  | { kind: "text"; body: string; mentions?: readonly Mention[]; parts?: MessagePart[]; files?: readonly File[] }
  | { kind: "voice"; file: File; durationMs: number }
  | { kind: "sticker"; sticker: Sticker }
  | { kind: "gif"; gif: MessageGif }
  | { kind: "poll"; poll: OutgoingPoll }
  | { kind: "forward"; copy: Message; post(accessToken: string): Promise<Message> };

export type Outgoing = OutgoingContent & {
  /** Left out, a voice note, a sticker, a GIF and a poll answer what the composer was about to answer. */
  replyTarget?: Message | null;
  /** The server knows a repeated request by this id, so trying again never makes a second message. */
  clientRequestId?: string;
  /** The caller keeps it safe, shows a failure and offers to try again: no failed copy stays in the thread. */
  keptByCaller?: boolean;
  /** It is one of a row: see `sendInRow`. */
  after?: Promise<SendOutcome>;
};

export type SendOutcome = { ok: true } | { ok: false; error: unknown };

/** The server has answered with a no. Else nothing was wrong with what was sent but its way there. */
export function isRefusal(error: unknown): boolean {
  if (error instanceof ApiRequestError) return !hasErrorStatus(error, 408, 502, 503, 504);
  return error instanceof UnsendableError;
}
