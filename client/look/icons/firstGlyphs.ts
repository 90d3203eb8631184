// The glyphs that a start draws, apart, so that the first load does not carry all the others. Code that loads later
// takes any glyph from `glyphs.ts`.
import { glyph } from "./glyph.tsx";

export const HANDSET =
  "M7.1 4.1l1.7-.2a1.7 1.7 0 0 1 1.8 1.1l.9 2.5a1.8 1.8 0 0 1-.4 1.8l-1.3 1.3a11.6 11.6 0 0 0 3.6 3.6l1.3-1.3a1.8 1.8 0 0 1 1.8-.4l2.5.9a1.7 1.7 0 0 1 1.1 1.8l-.2 1.7a3 3 0 0 1-3.2 2.6C10 19 5 14 4.5 7.3a3 3 0 0 1 2.6-3.2z";
export const CUBE =
  "M11 3.3a2 2 0 0 1 2 0l6 3.4a2 2 0 0 1 1 1.7v7.2a2 2 0 0 1-1 1.7l-6 3.4a2 2 0 0 1-2 0l-6-3.4a2 2 0 0 1-1-1.7V8.4a2 2 0 0 1 1-1.7zM4.5 7.7L12 12l7.5-4.3M12 12v8.7";
export const CIRCLED_CHECK = "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM8.2 12.3l2.6 2.6 5-5.4";

export const AiTextGlyph = glyph({
  line: "M3.6 19.6L9 6.3c.4-.9 1.6-.9 2 0l5.4 13.3M5.8 14.7h8.4",
  solid: "M18.8 2.4c.5 2.4 1.4 3.3 3.8 3.8-2.4.5-3.3 1.4-3.8 3.8-.5-2.4-1.4-3.3-3.8-3.8 2.4-.5 3.3-1.4 3.8-3.8z",
});
export const AlertGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM12 7.4v5.2",
  solid: "M10.7 16.2a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0z",
});
export const ArrowDownGlyph = glyph({ line: "M12 4.5v15M5.8 13.5l6.2 6.2 6.2-6.2" });
export const ArrowLeftGlyph = glyph({ line: "M19.5 12h-15M10.5 5.8L4.3 12l6.2 6.2" });
export const ArrowUpRightGlyph = glyph({ line: "M6.6 17.4L17.2 6.8M8.6 6.6h8.8v8.8" });
export const BellOffGlyph = glyph({
  line: "M9.1 4.1a6 6 0 0 1 8.9 5.3c0 1.9.4 3.1.8 4M6.3 7.5A6 6 0 0 0 6 9.4c0 3.7-1.5 4.9-1.5 6.1 0 .6.4 1 1 1h11M9.7 19.6a2.7 2.7 0 0 0 4.6 0M4 4l16 16",
});
export const BookmarkGlyph = glyph({
  line: "M8 3.6h8a2.6 2.6 0 0 1 2.6 2.6v12.9c0 .9-1 1.4-1.7.9L12 16.5 7.1 20c-.7.5-1.7 0-1.7-.9V6.2A2.6 2.6 0 0 1 8 3.6z",
});
export const ChannelGlyph = glyph({
  line: "M4.2 10.2v3.4A1.8 1.8 0 0 0 6 15.4h1.9l8.4 4c.9.4 1.9-.2 1.9-1.2V5.6c0-1-1-1.6-1.9-1.2l-8.4 4H6a1.8 1.8 0 0 0-1.8 1.8zM8.6 15.6l.9 3.9M21 10.3v3.2",
});
export const ChatGlyph = glyph({
  line: "M6.8 3h10.4A3.8 3.8 0 0 1 21 6.8v7.4a3.8 3.8 0 0 1-3.8 3.8h-5l-3.8 2.9c-.6.5-1.5.1-1.5-.7V18A3.8 3.8 0 0 1 3 14.2V6.8A3.8 3.8 0 0 1 6.8 3zM7.5 7.3h9M7.5 10.5h9M7.5 13.7h4.5",
});
export const CheckGlyph = glyph({ line: "M5 12.8l4.4 4.4L19 7.2" });
export const CheckDoubleGlyph = glyph({ line: "M2.6 12.9l4 4 8.2-9.4M11.2 16l1 .9 9.2-9.4" });
export const ChevronLeftGlyph = glyph({ line: "M14.5 6.5L9.3 12l5.2 5.5" });
export const ChevronRightGlyph = glyph({ line: "M9.5 6.5l5.2 5.5-5.2 5.5" });
export const ClockGlyph = glyph({ line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM12 7v5l3.3 2.1" });
export const CloseGlyph = glyph({ line: "M6.4 6.4l11.2 11.2M17.6 6.4L6.4 17.6" });
export const ComposeGlyph = glyph({
  line: "M11.5 4.4H8A4 4 0 0 0 4 8.4V16a4 4 0 0 0 4 4h7.6a4 4 0 0 0 4-4v-3.5M9.9 14.1l.6-2.9 7-7a1.7 1.7 0 0 1 2.3 2.4l-7 7z",
});
export const CopyGlyph = glyph({
  line: "M11.8 8.6h5.4a3.2 3.2 0 0 1 3.2 3.2v5.4a3.2 3.2 0 0 1 -3.2 3.2h-5.4a3.2 3.2 0 0 1 -3.2-3.2v-5.4a3.2 3.2 0 0 1 3.2-3.2zM15.4 5.4a3.2 3.2 0 0 0-2.9-1.8H6.8a3.2 3.2 0 0 0-3.2 3.2v5.7a3.2 3.2 0 0 0 1.8 2.9",
});
export const DocumentGlyph = glyph({
  line: "M8.2 3.4h5.3L19 8.9v8.3a3.4 3.4 0 0 1-3.4 3.4H8.2a3.4 3.4 0 0 1-3.4-3.4V6.8a3.4 3.4 0 0 1 3.4-3.4zM13.2 3.6v3.3A2.3 2.3 0 0 0 15.5 9.2h3.3M8.5 13h7M8.5 16.6h4.4",
});
export const EnvelopeGlyph = glyph({
  line: "M6.8 5h10.4a3.8 3.8 0 0 1 3.8 3.8v6.4a3.8 3.8 0 0 1 -3.8 3.8h-10.4a3.8 3.8 0 0 1 -3.8-3.8v-6.4a3.8 3.8 0 0 1 3.8-3.8zM4.2 7.8l6.1 4.6a2.8 2.8 0 0 0 3.4 0l6.1-4.6",
});
export const FolderGlyph = glyph({
  solid:
    "M3 8a3.2 3.2 0 0 1 3.2-3.2h2.6c.9 0 1.7.4 2.3 1l1.1 1.3h5.6A3.2 3.2 0 0 1 21 10.3v5.7a3.2 3.2 0 0 1-3.2 3.2H6.2A3.2 3.2 0 0 1 3 16z",
});
export const ForwardGlyph = glyph({ line: "M14.2 5.2l5.5 5.1-5.5 5.1M19.3 10.3h-8.5a6.5 6.5 0 0 0-6.5 6.5v1.7" });
export const HashGlyph = glyph({ line: "M9.6 4.2L7.8 19.8M16.2 4.2l-1.8 15.6M4.8 9h15M4.2 15h15" });
export const HelpGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM9.4 9.6a2.7 2.7 0 1 1 4 2.3c-.9.5-1.4 1-1.4 1.7",
  solid: "M10.8 16.7a1.2 1.2 0 1 0 2.4 0a1.2 1.2 0 1 0 -2.4 0z",
});
export const InfoCircleGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM12 11.2v5",
  solid: "M10.7 7.8a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0z",
});
export const LockGlyph = glyph({
  line: "M8.4 10.4h7.2a3.4 3.4 0 0 1 3.4 3.4v3.2a3.4 3.4 0 0 1 -3.4 3.4h-7.2a3.4 3.4 0 0 1 -3.4-3.4v-3.2a3.4 3.4 0 0 1 3.4-3.4zM8.2 10.2V7.6a3.8 3.8 0 0 1 7.6 0v2.6",
});
export const MentionGlyph = glyph({
  line: "M8.4 12a3.6 3.6 0 1 0 7.2 0a3.6 3.6 0 1 0 -7.2 0zM15.6 8.4v4.8c0 3.4 5.4 3.4 5.4-1.2a9 9 0 1 0-4 7.5",
});
export const MicrophoneGlyph = glyph({
  line: "M12 2.9a3.3 3.3 0 0 1 3.3 3.3v4.8a3.3 3.3 0 0 1 -3.3 3.3a3.3 3.3 0 0 1 -3.3-3.3v-4.8a3.3 3.3 0 0 1 3.3-3.3zM5.2 11.3a6.8 6.8 0 0 0 13.6 0M12 18.2v2.9",
});
export const MoonGlyph = glyph({ line: "M19.8 14.2A8.3 8.3 0 0 1 9.7 4.3a8.3 8.3 0 1 0 10.1 9.9z" });
export const MoreGlyph = glyph({
  solid:
    "M3.7 12a1.7 1.7 0 1 0 3.4 0a1.7 1.7 0 1 0 -3.4 0zM10.3 12a1.7 1.7 0 1 0 3.4 0a1.7 1.7 0 1 0 -3.4 0zM16.9 12a1.7 1.7 0 1 0 3.4 0a1.7 1.7 0 1 0 -3.4 0z",
});
export const PencilGlyph = glyph({ line: "M4 20l1-4.4L15.7 4.9a2.4 2.4 0 0 1 3.4 3.4L8.4 19zM13.7 6.9l3.4 3.4" });
export const PersonCircleGlyph = glyph({
  line: "M2.9 12a9.1 9.1 0 1 0 18.2 0a9.1 9.1 0 1 0 -18.2 0zM9.1 9.7a2.9 2.9 0 1 0 5.8 0a2.9 2.9 0 1 0 -5.8 0zM6.4 18.9c.9-2.6 3-4.1 5.6-4.1s4.7 1.5 5.6 4.1",
});
export const PhoneGlyph = glyph({ line: HANDSET });
export const PhoneFillGlyph = glyph({ line: HANDSET, solid: HANDSET });
export const PinFillGlyph = glyph({
  line: "M9.2 3.6h5.6c.5 0 .8.4.8.9l-.6 4.7 2.9 2.7c.7.7.2 1.9-.8 1.9H6.9c-1 0-1.5-1.2-.8-1.9L9 9.2l-.6-4.7c0-.5.3-.9.8-.9zM12 13.8v6.6",
  solid:
    "M9.2 3.6h5.6c.5 0 .8.4.8.9l-.6 4.7 2.9 2.7c.7.7.2 1.9-.8 1.9H6.9c-1 0-1.5-1.2-.8-1.9L9 9.2l-.6-4.7c0-.5.3-.9.8-.9z",
});
export const PlusGlyph = glyph({ line: "M12 5v14M5 12h14" });
export const RefreshGlyph = glyph({ line: "M19.6 12a7.6 7.6 0 1 1-2.4-5.5l2.2 2.1M19.6 4.4v4.3h-4.3" });
export const ReplyGlyph = glyph({ line: "M9.8 5.2l-5.5 5.1 5.5 5.1M4.7 10.3h8.5a6.5 6.5 0 0 1 6.5 6.5v1.7" });
export const SearchGlyph = glyph({ line: "M4 10.8a6.8 6.8 0 1 0 13.6 0a6.8 6.8 0 1 0 -13.6 0zM15.9 15.9L20.2 20.2" });
export const SelectGlyph = glyph({ line: CIRCLED_CHECK });
export const SendGlyph = glyph({ line: "M4.6 12h14M12.6 5.6L19 12l-6.4 6.4" });
export const SmileGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM8 14.1c.9 1.5 2.3 2.3 4 2.3s3.1-.8 4-2.3",
  solid:
    "M7.75 9.7a1.25 1.25 0 1 0 2.5 0a1.25 1.25 0 1 0 -2.5 0zM13.75 9.7a1.25 1.25 0 1 0 2.5 0a1.25 1.25 0 1 0 -2.5 0z",
});
export const SpaceGlyph = glyph({ line: CUBE, lineWidth: 1.8 });
export const SparkleGlyph = glyph({
  solid: "M12 2.8c.9 5.6 3.6 8.3 9.2 9.2-5.6.9-8.3 3.6-9.2 9.2-.9-5.6-3.6-8.3-9.2-9.2 5.6-.9 8.3-3.6 9.2-9.2z",
});
export const ThreadGlyph = glyph({
  line: "M3.6 5.4a2.4 2.4 0 1 0 4.8 0a2.4 2.4 0 1 0 -4.8 0zM15.6 10.2a2.4 2.4 0 1 0 4.8 0a2.4 2.4 0 1 0 -4.8 0zM15.6 18.6a2.4 2.4 0 1 0 4.8 0a2.4 2.4 0 1 0 -4.8 0zM6 7.8v7.1a3.7 3.7 0 0 0 3.7 3.7h5.9M6 7.8a2.4 2.4 0 0 0 2.4 2.4h7.2",
});
export const VacationGlyph = glyph({
  line: "M12 4.4a8.6 8.6 0 0 1 8.6 7.6c-1.9-1.5-4-1.5-5.7 0-1.8-1.5-4-1.5-5.8 0-1.7-1.5-3.8-1.5-5.7 0A8.6 8.6 0 0 1 12 4.4zM12 3v1.4M12 11.4v6.4a2.2 2.2 0 0 0 4.4 0",
});
export const VideoCameraGlyph = glyph({
  line: "M6.4 6h5.4a3.6 3.6 0 0 1 3.6 3.6v4.8a3.6 3.6 0 0 1 -3.6 3.6h-5.4a3.6 3.6 0 0 1 -3.6-3.6v-4.8a3.6 3.6 0 0 1 3.6-3.6zM15.4 10.9l3.9-2.6c.8-.5 1.9 0 1.9 1v5.4c0 1-1.1 1.5-1.9 1l-3.9-2.6",
});
