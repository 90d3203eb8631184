import type { CSSProperties } from "react";
import { fitMediaSize, isMediaAttachment, statedRatio, type MediaSize } from "../../../content/media/mediaSize.ts";
import { lineFailure } from "../../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../../frame/layout/lazyView.tsx";
import type { Attachment, Message } from "../../../records/message.ts";
import type { ContentProps, MessageContent } from "../messageContent.ts";

/** One chunk for them all: a chat that shows one of them soon shows another. */
const loadFileViews = () => import("./fileViews.ts");

type ViewName = Exclude<keyof Awaited<ReturnType<typeof loadFileViews>>, "ReplyPreviewMedia">;

const CARD_PX = 64;
const VOICE_LINE_PX = 43;

export const album: MessageContent = {
  place: "aboveText",
  shows: hasMedia,
  View: fileView("AlbumContent", (message) => {
    const [first = {}, second] = filesOf(message).filter(isMediaAttachment);
    return pictureRoom(second ? { width: 4, height: 3 } : first);
  }),
  takesFoot: true,
  bubbleClass: "bubble-media",
};

export const fileCards: MessageContent = {
  place: "belowText",
  shows: (message) => filesOf(message).length > 0 && !hasMedia(message),
  View: fileView("FileCards", (message) => ({
    height: CARD_PX * filesOf(message).filter((file) => !isMediaAttachment(file)).length,
  })),
};

export const fileCardsUnderAlbum: MessageContent = {
  ...fileCards,
  place: "aboveText",
  shows: (message) => hasMedia(message) && !filesOf(message).every(isMediaAttachment),
};

export const gif: MessageContent = {
  ...album,
  place: "body",
  shows: (message) => message.content_kind === "gif" && Boolean(message.gif),
  View: fileView("MessageGifCard", (message) => pictureRoom(message.gif ?? {})),
};

export const voice: MessageContent = {
  place: "body",
  shows: (message) => message.content_kind === "voice" && Boolean(message.voice),
  View: fileView("VoiceMessageCard", ({ transcript_status, upload_progress }) => ({
    height: VOICE_LINE_PX * (transcript_status || upload_progress ? 2 : 1),
  })),
};

export const skippedTranscript: MessageContent = {
  place: "aboveText",
  shows: (message) => message.transcript_status === "skipped" && !message.voice,
  View: fileView("SkippedTranscript"),
};

export const conferenceTranscript: MessageContent = {
  place: "belowText",
  shows: (message, { recordingMessageId }) => message.id === recordingMessageId,
  View: fileView("ConferenceTranscriptNotice"),
};

/** Beside the time, because a line of its own would move the thread twice. A voice note shows it itself. */
export const uploadProgress: MessageContent = {
  place: "inFoot",
  shows: (message) =>
    message.delivery_status === "pending" && Boolean(message.upload_progress) && message.content_kind !== "voice",
  View: fileView("UploadProgress"),
};

export const ReplyPreviewLine = lazyView(
  async () => (await loadFileViews()).ReplyPreviewMedia,
  <span>Вложение</span>,
  () => <span>Вложение</span>,
);

function filesOf({ content_kind, attachments }: Message): readonly Attachment[] {
  return (content_kind !== "voice" && attachments) || [];
}

function hasMedia(message: Message): boolean {
  return filesOf(message).some(isMediaAttachment);
}

function pictureRoom(picture: Partial<MediaSize>): CSSProperties {
  const { width, height } = fitMediaSize(statedRatio(picture));
  return { width, aspectRatio: width / height };
}

function fileView(name: ViewName, room?: (message: Message) => CSSProperties) {
  return lazyView<ContentProps>(
    async () => (await loadFileViews())[name],
    ({ message }) => room && <div className="contentRoom" style={room(message)} />,
    lineFailure,
  );
}
