import "./fileViews.css";

export { ConferenceTranscriptNotice } from "./ConferenceTranscriptNotice.tsx";
export { AlbumContent, MessageGifCard } from "./PictureViews.tsx";
export { FileCards, UploadProgress } from "./FileCards.tsx";
export { ReplyPreviewMedia } from "./ReplyPreviewMedia.tsx";
export { SkippedTranscript, VoiceMessageCard } from "./VoiceMessageCard.tsx";
