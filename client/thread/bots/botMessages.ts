import type { Message, MessagePart } from "../../records/message.ts";

/** The markup that a connected bot sent with its message, unchecked. Only a virtual user can bring one. */
export function botDataOf({ sender_is_virtual, deleted_for_all, parts }: Message): MessagePart["data"] {
  if (!sender_is_virtual || deleted_for_all) return undefined;
  return parts?.find(({ type, data }) => type === "telegram" && data)?.data;
}

/** Whether a bot wrote any of the messages. It is asked at every change of a window, so it reads only what is new there. */
export function createBotSearch(): (messages: readonly Message[]) => boolean {
  let searched: readonly Message[] = [];
  let found: Message | undefined;
  return (messages) => {
    if (messages !== searched && !(found && messages.includes(found))) {
      const withoutBots = found ? [] : searched;
      found = messages.findLast((message, index) => message !== withoutBots[index] && botDataOf(message));
    }
    searched = messages;
    return found !== undefined;
  };
}

/** The composer's text while it is the beginning of a command and nothing else. Its Markdown escapes "_". */
export function typedCommand(body: string): string {
  return /^\/[\w@\\]*$/.test(body) ? body.replaceAll("\\", "") : "";
}
