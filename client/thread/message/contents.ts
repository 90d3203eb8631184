import type { Message } from "../../records/message.ts";
import { postComments, postViews } from "../discussion/discussionParts.tsx";
import { assistantWork, botButtons, botText } from "./contents/assistantContents.tsx";
import {
  album,
  conferenceTranscript,
  fileCards,
  fileCardsUnderAlbum,
  gif,
  skippedTranscript,
  uploadProgress,
  voice,
} from "./contents/fileContents.tsx";
import { nothingElse } from "./contents/nothingElse.tsx";
import { poll } from "./contents/poll.tsx";
import { sticker } from "./contents/sticker.tsx";
import type { MessageContent, RowSetting } from "./messageContent.ts";

/** In the order in which they stand in a bubble. A new kind is a file in `contents/` and a line here. */
const MESSAGE_CONTENTS: readonly MessageContent[] = [
  skippedTranscript,
  assistantWork,
  album,
  fileCardsUnderAlbum,
  poll,
  sticker,
  gif,
  voice,
  botText,
  fileCards,
  conferenceTranscript,
  uploadProgress,
  botButtons,
  postViews,
  postComments,
];

/** A view keeps its state while other contents come and go around it. */
export function contentKey(content: MessageContent): number {
  return MESSAGE_CONTENTS.indexOf(content);
}

/** What the bubble holds besides its text. It is never left empty. */
export function contentsOf(message: Message, setting: RowSetting, hasText: boolean): MessageContent[] {
  const shown = MESSAGE_CONTENTS.filter((content) => content.shows(message, setting));
  const fills = ({ place }: MessageContent) => place === "aboveText" || place === "body" || place === "belowText";
  return hasText || shown.some(fills) ? shown : [nothingElse, ...shown];
}
