import { glyph } from "./glyph.tsx";

const HANDSET =
  "M7.1 4.1l1.7-.2a1.7 1.7 0 0 1 1.8 1.1l.9 2.5a1.8 1.8 0 0 1-.4 1.8l-1.3 1.3a11.6 11.6 0 0 0 3.6 3.6l1.3-1.3a1.8 1.8 0 0 1 1.8-.4l2.5.9a1.7 1.7 0 0 1 1.1 1.8l-.2 1.7a3 3 0 0 1-3.2 2.6C10 19 5 14 4.5 7.3a3 3 0 0 1 2.6-3.2z";
const CUBE =
  "M11 3.3a2 2 0 0 1 2 0l6 3.4a2 2 0 0 1 1 1.7v7.2a2 2 0 0 1-1 1.7l-6 3.4a2 2 0 0 1-2 0l-6-3.4a2 2 0 0 1-1-1.7V8.4a2 2 0 0 1 1-1.7zM4.5 7.7L12 12l7.5-4.3M12 12v8.7";
const CIRCLED_CHECK = "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM8.2 12.3l2.6 2.6 5-5.4";

export const AiTextGlyph = glyph({
  line: "M3.6 19.6L9 6.3c.4-.9 1.6-.9 2 0l5.4 13.3M5.8 14.7h8.4",
  solid: "M18.8 2.4c.5 2.4 1.4 3.3 3.8 3.8-2.4.5-3.3 1.4-3.8 3.8-.5-2.4-1.4-3.3-3.8-3.8 2.4-.5 3.3-1.4 3.8-3.8z",
});
export const AlertGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM12 7.4v5.2",
  solid: "M10.7 16.2a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0z",
});
export const ArchiveGlyph = glyph({
  line: "M5.2 4.4h13.6a1.8 1.8 0 0 1 1.8 1.8v1.2a1.8 1.8 0 0 1-1.8 1.8H5.2a1.8 1.8 0 0 1-1.8-1.8V6.2a1.8 1.8 0 0 1 1.8-1.8zM5 9.4v7a3.2 3.2 0 0 0 3.2 3.2h7.6a3.2 3.2 0 0 0 3.2-3.2v-7M10 13.2h4",
});
export const ArrowDownGlyph = glyph({ line: "M12 4.5v15M5.8 13.5l6.2 6.2 6.2-6.2" });
export const ArrowLeftGlyph = glyph({ line: "M19.5 12h-15M10.5 5.8L4.3 12l6.2 6.2" });
export const ArrowRightGlyph = glyph({ line: "M4.5 12h15M13.5 5.8l6.2 6.2-6.2 6.2" });
export const ArrowUpGlyph = glyph({ line: "M12 19.5v-15M5.8 10.5L12 4.3l6.2 6.2" });
export const ArrowUpRightGlyph = glyph({ line: "M6.6 17.4L17.2 6.8M8.6 6.6h8.8v8.8" });
export const BanGlyph = glyph({ line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM5.8 5.8l12.4 12.4" });
export const BankCardGlyph = glyph({
  line: "M6.6 5.2h10.8a3.6 3.6 0 0 1 3.6 3.6v6.4a3.6 3.6 0 0 1 -3.6 3.6h-10.8a3.6 3.6 0 0 1 -3.6-3.6v-6.4a3.6 3.6 0 0 1 3.6-3.6zM3.2 10h17.6M7 14.8h3.4",
});
export const BellGlyph = glyph({
  line: "M12 3.4a6 6 0 0 1 6 6c0 3.7 1.5 4.9 1.5 6.1 0 .6-.4 1-1 1h-13c-.6 0-1-.4-1-1 0-1.2 1.5-2.4 1.5-6.1a6 6 0 0 1 6-6zM9.7 19.6a2.7 2.7 0 0 0 4.6 0",
});
export const BellOffGlyph = glyph({
  line: "M9.1 4.1a6 6 0 0 1 8.9 5.3c0 1.9.4 3.1.8 4M6.3 7.5A6 6 0 0 0 6 9.4c0 3.7-1.5 4.9-1.5 6.1 0 .6.4 1 1 1h11M9.7 19.6a2.7 2.7 0 0 0 4.6 0M4 4l16 16",
});
export const BoldGlyph = glyph({ line: "M7 4.6h5.8a3.6 3.6 0 0 1 0 7.2H7zM7 11.8h6.8a3.8 3.8 0 0 1 0 7.6H7z" });
export const BookmarkGlyph = glyph({
  line: "M8 3.6h8a2.6 2.6 0 0 1 2.6 2.6v12.9c0 .9-1 1.4-1.7.9L12 16.5 7.1 20c-.7.5-1.7 0-1.7-.9V6.2A2.6 2.6 0 0 1 8 3.6z",
});
export const BuildingGlyph = glyph({
  line: "M5.6 20.2V6.6a2.6 2.6 0 0 1 2.6-2.6h5a2.6 2.6 0 0 1 2.6 2.6v13.6M15.8 10.4h.9a2.6 2.6 0 0 1 2.6 2.6v7.2M3.6 20.2h16.8M9.2 8.4h3M9.2 12.2h3M9.2 16h3",
});
export const CalendarGlyph = glyph({
  line: "M7.4 5h9.2a3.8 3.8 0 0 1 3.8 3.8v7.8a3.8 3.8 0 0 1 -3.8 3.8h-9.2a3.8 3.8 0 0 1 -3.8-3.8v-7.8a3.8 3.8 0 0 1 3.8-3.8zM3.8 10.2h16.4M8.2 3v3.6M15.8 3v3.6",
});
export const CameraGlyph = glyph({
  line: "M6.4 7h1.2l1.1-1.8a1.8 1.8 0 0 1 1.5-.8h3.6a1.8 1.8 0 0 1 1.5.8L16.4 7h1.2a3.4 3.4 0 0 1 3.4 3.4v5.8a3.4 3.4 0 0 1-3.4 3.4H6.4A3.4 3.4 0 0 1 3 16.2v-5.8A3.4 3.4 0 0 1 6.4 7zM8.8 12.9a3.2 3.2 0 1 0 6.4 0a3.2 3.2 0 1 0 -6.4 0z",
});
export const ChannelGlyph = glyph({
  line: "M4.2 10.2v3.4A1.8 1.8 0 0 0 6 15.4h1.9l8.4 4c.9.4 1.9-.2 1.9-1.2V5.6c0-1-1-1.6-1.9-1.2l-8.4 4H6a1.8 1.8 0 0 0-1.8 1.8zM8.6 15.6l.9 3.9M21 10.3v3.2",
});
export const ChartGlyph = glyph({ line: "M5.5 19.5v-7M12 19.5v-15M18.5 19.5V9" });
export const ChatGlyph = glyph({
  line: "M6.8 3h10.4A3.8 3.8 0 0 1 21 6.8v7.4a3.8 3.8 0 0 1-3.8 3.8h-5l-3.8 2.9c-.6.5-1.5.1-1.5-.7V18A3.8 3.8 0 0 1 3 14.2V6.8A3.8 3.8 0 0 1 6.8 3zM7.5 7.3h9M7.5 10.5h9M7.5 13.7h4.5",
});
export const CheckDoubleGlyph = glyph({ line: "M2.6 12.9l4 4 8.2-9.4M11.2 16l1 .9 9.2-9.4" });
export const CheckGlyph = glyph({ line: "M5 12.8l4.4 4.4L19 7.2" });
export const ChecklistGlyph = glyph({
  line: "M7.4 3.4h9.2a4 4 0 0 1 4 4v9.2a4 4 0 0 1 -4 4h-9.2a4 4 0 0 1 -4-4v-9.2a4 4 0 0 1 4-4zM11.4 8.2h5M11.4 12h5M11.4 15.8h5",
  solid:
    "M6.65 8.2a1.15 1.15 0 1 0 2.3 0a1.15 1.15 0 1 0 -2.3 0zM6.65 12a1.15 1.15 0 1 0 2.3 0a1.15 1.15 0 1 0 -2.3 0zM6.65 15.8a1.15 1.15 0 1 0 2.3 0a1.15 1.15 0 1 0 -2.3 0z",
});
export const ChevronDownGlyph = glyph({ line: "M6.5 9.5l5.5 5.2 5.5-5.2" });
export const ChevronLeftGlyph = glyph({ line: "M14.5 6.5L9.3 12l5.2 5.5" });
export const ChevronRightGlyph = glyph({ line: "M9.5 6.5l5.2 5.5-5.2 5.5" });
export const ChevronUpGlyph = glyph({ line: "M6.5 14.5L12 9.3l5.5 5.2" });
export const ClipboardGlyph = glyph({
  line: "M10.2 3h3.6a1.6 1.6 0 0 1 1.6 1.6v0.8a1.6 1.6 0 0 1 -1.6 1.6h-3.6a1.6 1.6 0 0 1 -1.6-1.6v-0.8a1.6 1.6 0 0 1 1.6-1.6zM8.4 5A3.4 3.4 0 0 0 5 8.4v9.2A3.4 3.4 0 0 0 8.4 21h7.2a3.4 3.4 0 0 0 3.4-3.4V8.4A3.4 3.4 0 0 0 15.6 5M8.8 12h6.4M8.8 16h4",
});
export const ClockGlyph = glyph({ line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM12 7v5l3.3 2.1" });
export const CloseGlyph = glyph({ line: "M6.4 6.4l11.2 11.2M17.6 6.4L6.4 17.6" });
export const CodeGlyph = glyph({ line: "M8 7.2L3.2 12 8 16.8M16 7.2l4.8 4.8-4.8 4.8M13.4 5.4l-2.8 13.2" });
export const CollapseGlyph = glyph({ line: "M19.4 10H14V4.6M14.2 9.8L20 4M4.6 14H10v5.4M9.8 14.2L4 20" });
export const ComposeGlyph = glyph({
  line: "M11.5 4.4H8A4 4 0 0 0 4 8.4V16a4 4 0 0 0 4 4h7.6a4 4 0 0 0 4-4v-3.5M9.9 14.1l.6-2.9 7-7a1.7 1.7 0 0 1 2.3 2.4l-7 7z",
});
export const CopyGlyph = glyph({
  line: "M11.8 8.6h5.4a3.2 3.2 0 0 1 3.2 3.2v5.4a3.2 3.2 0 0 1 -3.2 3.2h-5.4a3.2 3.2 0 0 1 -3.2-3.2v-5.4a3.2 3.2 0 0 1 3.2-3.2zM15.4 5.4a3.2 3.2 0 0 0-2.9-1.8H6.8a3.2 3.2 0 0 0-3.2 3.2v5.7a3.2 3.2 0 0 0 1.8 2.9",
});
export const CubeGlyph = glyph({ line: CUBE });
export const CursorGlyph = glyph({ line: "M6 4.4l12.8 6.6-5.5 1.9-2.6 5.7z" });
export const DecisionGlyph = glyph({ line: CIRCLED_CHECK });
export const DevicesGlyph = glyph({
  line: "M11.6 15.2H5.8A2.8 2.8 0 0 1 3 12.4V7.8A2.8 2.8 0 0 1 5.8 5h8.8a2.8 2.8 0 0 1 2.7 2M6.4 19.2h5.2M16.8 9.8h2.2a2.2 2.2 0 0 1 2.2 2.2v6a2.2 2.2 0 0 1 -2.2 2.2h-2.2a2.2 2.2 0 0 1 -2.2-2.2v-6a2.2 2.2 0 0 1 2.2-2.2z",
});
export const DocumentGlyph = glyph({
  line: "M8.2 3.4h5.3L19 8.9v8.3a3.4 3.4 0 0 1-3.4 3.4H8.2a3.4 3.4 0 0 1-3.4-3.4V6.8a3.4 3.4 0 0 1 3.4-3.4zM13.2 3.6v3.3A2.3 2.3 0 0 0 15.5 9.2h3.3M8.5 13h7M8.5 16.6h4.4",
});
export const DownloadGlyph = glyph({ line: "M12 3.9v11.2M7.4 10.9l4.6 4.4 4.6-4.4M4.6 19.9h14.8" });
export const DrawGlyph = glyph({
  line: "M3.8 17.6c3.4-8.8 6.4-11 7.6-9.8 1.6 1.7-3.6 8-1.7 9.4 1.7 1.2 4-4.3 5.6-3.4 1.4.8-.5 3.5 1 4 .9.3 2.2-.5 3.9-2",
});
export const EnvelopeGlyph = glyph({
  line: "M6.8 5h10.4a3.8 3.8 0 0 1 3.8 3.8v6.4a3.8 3.8 0 0 1 -3.8 3.8h-10.4a3.8 3.8 0 0 1 -3.8-3.8v-6.4a3.8 3.8 0 0 1 3.8-3.8zM4.2 7.8l6.1 4.6a2.8 2.8 0 0 0 3.4 0l6.1-4.6",
});
export const EraserGlyph = glyph({
  line: "M9 19.4l-4.4-4.4a2.4 2.4 0 0 1 0-3.4l7-7a2.4 2.4 0 0 1 3.4 0l4.4 4.4a2.4 2.4 0 0 1 0 3.4l-7 7zM8.2 8.2l7.6 7.6M12 19.4h8",
});
export const ExpandGlyph = glyph({ line: "M14.4 4H20v5.6M19.8 4.2L14 10M9.6 20H4v-5.6M4.2 19.8L10 14" });
export const ExternalLinkGlyph = glyph({
  line: "M10.6 4.6H8a4 4 0 0 0-4 4V16a4 4 0 0 0 4 4h7.4a4 4 0 0 0 4-4v-2.6M14.6 4H20v5.4M19.8 4.2L11.6 12.4",
});
export const EyeGlyph = glyph({
  line: "M2.8 12c2-4.1 5.1-6.4 9.2-6.4s7.2 2.3 9.2 6.4c-2 4.1-5.1 6.4-9.2 6.4S4.8 16.1 2.8 12zM9.2 12a2.8 2.8 0 1 0 5.6 0a2.8 2.8 0 1 0 -5.6 0z",
});
export const EyeOffGlyph = glyph({
  line: "M10 5.8c.6-.1 1.3-.2 2-.2 4.1 0 7.2 2.3 9.2 6.4a13 13 0 0 1-2.2 3.2M15.9 17.6c-1.2.5-2.5.8-3.9.8-4.1 0-7.2-2.3-9.2-6.4 1-2 2.2-3.6 3.8-4.7M10 10a2.8 2.8 0 0 0 4 4M4 4l16 16",
});
export const FlagGlyph = glyph({ line: "M5.4 20.6V4.4c4.6-2.2 8.2 2.4 13.4.2v9.6c-5.2 2.2-8.8-2.4-13.4-.2" });
export const FolderGlyph = glyph({
  solid:
    "M3 8a3.2 3.2 0 0 1 3.2-3.2h2.6c.9 0 1.7.4 2.3 1l1.1 1.3h5.6A3.2 3.2 0 0 1 21 10.3v5.7a3.2 3.2 0 0 1-3.2 3.2H6.2A3.2 3.2 0 0 1 3 16z",
});
export const ForwardGlyph = glyph({ line: "M14.2 5.2l5.5 5.1-5.5 5.1M19.3 10.3h-8.5a6.5 6.5 0 0 0-6.5 6.5v1.7" });
export const GlobeGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM3.2 12h17.6M12 3c-5 5-5 13 0 18M12 3c5 5 5 13 0 18",
});
export const GridGlyph = glyph({
  line: "M5.9 3.8h2.4a2.1 2.1 0 0 1 2.1 2.1v2.4a2.1 2.1 0 0 1 -2.1 2.1h-2.4a2.1 2.1 0 0 1 -2.1-2.1v-2.4a2.1 2.1 0 0 1 2.1-2.1zM15.7 3.8h2.4a2.1 2.1 0 0 1 2.1 2.1v2.4a2.1 2.1 0 0 1 -2.1 2.1h-2.4a2.1 2.1 0 0 1 -2.1-2.1v-2.4a2.1 2.1 0 0 1 2.1-2.1zM5.9 13.6h2.4a2.1 2.1 0 0 1 2.1 2.1v2.4a2.1 2.1 0 0 1 -2.1 2.1h-2.4a2.1 2.1 0 0 1 -2.1-2.1v-2.4a2.1 2.1 0 0 1 2.1-2.1zM15.7 13.6h2.4a2.1 2.1 0 0 1 2.1 2.1v2.4a2.1 2.1 0 0 1 -2.1 2.1h-2.4a2.1 2.1 0 0 1 -2.1-2.1v-2.4a2.1 2.1 0 0 1 2.1-2.1z",
});
export const GripGlyph = glyph({
  line: "M9 6.5h.01M15 6.5h.01M9 12h.01M15 12h.01M9 17.5h.01M15 17.5h.01",
  lineWidth: 2.8,
});
export const HangupGlyph = glyph({ line: HANDSET, solid: HANDSET, turn: 135 });
export const HashGlyph = glyph({ line: "M9.6 4.2L7.8 19.8M16.2 4.2l-1.8 15.6M4.8 9h15M4.2 15h15" });
export const HeadsetGlyph = glyph({
  line: "M4.5 13v-1.5a7.5 7.5 0 0 1 15 0V13M19.5 17v.4a3 3 0 0 1-3 3H13M5.2 12.4h0.4a1.8 1.8 0 0 1 1.8 1.8v2a1.8 1.8 0 0 1 -1.8 1.8h-0.4a1.8 1.8 0 0 1 -1.8-1.8v-2a1.8 1.8 0 0 1 1.8-1.8zM18.4 12.4h0.4a1.8 1.8 0 0 1 1.8 1.8v2a1.8 1.8 0 0 1 -1.8 1.8h-0.4a1.8 1.8 0 0 1 -1.8-1.8v-2a1.8 1.8 0 0 1 1.8-1.8z",
});
export const HelpGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM9.4 9.6a2.7 2.7 0 1 1 4 2.3c-.9.5-1.4 1-1.4 1.7",
  solid: "M10.8 16.7a1.2 1.2 0 1 0 2.4 0a1.2 1.2 0 1 0 -2.4 0z",
});
export const ImageGlyph = glyph({
  line: "M7.2 4h9.6a3.8 3.8 0 0 1 3.8 3.8v8.4a3.8 3.8 0 0 1 -3.8 3.8h-9.6a3.8 3.8 0 0 1 -3.8-3.8v-8.4a3.8 3.8 0 0 1 3.8-3.8zM3.8 16.4l4-3.8a1.8 1.8 0 0 1 2.5 0l6.9 7M14 16l1.6-1.5a1.8 1.8 0 0 1 2.4 0l2.4 2.1",
  solid: "M13.9 8.8a1.5 1.5 0 1 0 3 0a1.5 1.5 0 1 0 -3 0z",
});
export const IncomingGlyph = glyph({
  line: "M3.5 12h11M10.4 7.6l4.4 4.4-4.4 4.4M14 4.2h2.8a3.4 3.4 0 0 1 3.4 3.4v8.8a3.4 3.4 0 0 1-3.4 3.4H14",
});
export const InfoCircleGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM12 11.2v5",
  solid: "M10.7 7.8a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0z",
});
export const ItalicGlyph = glyph({ line: "M10.4 4.6h8M5.6 19.4h8M14.4 4.6L9.6 19.4" });
export const KeyGlyph = glyph({
  line: "M3.8 15.8a4.2 4.2 0 1 0 8.4 0a4.2 4.2 0 1 0 -8.4 0zM11 12.8L19.6 4.2M16.6 7.2l2.8 2.8M14 9.8l1.8 1.8",
});
export const LaserGlyph = glyph({
  line: "M12 3.4V6M12 18v2.6M3.4 12H6M18 12h2.6M5.9 5.9l1.8 1.8M16.3 16.3l1.8 1.8M18.1 5.9l-1.8 1.8M7.7 16.3l-1.8 1.8",
  solid: "M8.6 12a3.4 3.4 0 1 0 6.8 0a3.4 3.4 0 1 0 -6.8 0z",
});
export const LayoutGlyph = glyph({
  line: "M6.8 4.6h10.4a3.8 3.8 0 0 1 3.8 3.8v7.2a3.8 3.8 0 0 1 -3.8 3.8h-10.4a3.8 3.8 0 0 1 -3.8-3.8v-7.2a3.8 3.8 0 0 1 3.8-3.8zM9.4 4.8v14.4",
});
export const LetterGlyph = glyph({ line: "M5 7.2V5h14v2.2M12 5v14.4M9.2 19.4h5.6" });
export const LightningGlyph = glyph({ line: "M13.4 3L5 13.4h6.2L10.6 21 19 10.6h-6.2z" });
export const LinkGlyph = glyph({
  line: "M10.2 13.8a4 4 0 0 0 5.7 0l3-3a4 4 0 1 0-5.7-5.7l-1 1M13.8 10.2a4 4 0 0 0-5.7 0l-3 3a4 4 0 1 0 5.7 5.7l1-1",
});
export const LockGlyph = glyph({
  line: "M8.4 10.4h7.2a3.4 3.4 0 0 1 3.4 3.4v3.2a3.4 3.4 0 0 1 -3.4 3.4h-7.2a3.4 3.4 0 0 1 -3.4-3.4v-3.2a3.4 3.4 0 0 1 3.4-3.4zM8.2 10.2V7.6a3.8 3.8 0 0 1 7.6 0v2.6",
});
export const MarkerGlyph = glyph({
  line: "M9.2 15.8l-2-2L15 4.9a2 2 0 0 1 2.9-.1l1.3 1.3a2 2 0 0 1-.1 2.9l-8.9 7.8zM7.2 13.8L5 18l.9.9 4.3-2.1M13 20.4h7",
});
export const MentionGlyph = glyph({
  line: "M8.4 12a3.6 3.6 0 1 0 7.2 0a3.6 3.6 0 1 0 -7.2 0zM15.6 8.4v4.8c0 3.4 5.4 3.4 5.4-1.2a9 9 0 1 0-4 7.5",
});
export const MicrophoneGlyph = glyph({
  line: "M12 2.9a3.3 3.3 0 0 1 3.3 3.3v4.8a3.3 3.3 0 0 1 -3.3 3.3a3.3 3.3 0 0 1 -3.3-3.3v-4.8a3.3 3.3 0 0 1 3.3-3.3zM5.2 11.3a6.8 6.8 0 0 0 13.6 0M12 18.2v2.9",
});
export const MicrophoneOffGlyph = glyph({
  line: "M8.7 8.7V11a3.3 3.3 0 0 0 5.3 2.6M15.3 10.7V6.2a3.3 3.3 0 0 0-6.2-1.6M5.2 11.3A6.8 6.8 0 0 0 16.4 16.5M18.5 13.2c.2-.6.3-1.2.3-1.9M12 18.2v2.9M4 4l16 16",
});
export const MinusGlyph = glyph({ line: "M5 12h14" });
export const MobileGlyph = glyph({
  line: "M9.6 2.9h4.8a3 3 0 0 1 3 3v12.2a3 3 0 0 1 -3 3h-4.8a3 3 0 0 1 -3-3v-12.2a3 3 0 0 1 3-3zM10.8 17.8h2.4",
});
export const MonitorGlyph = glyph({
  line: "M6.4 4.4h11.2a3.4 3.4 0 0 1 3.4 3.4v5.4a3.4 3.4 0 0 1 -3.4 3.4h-11.2a3.4 3.4 0 0 1 -3.4-3.4v-5.4a3.4 3.4 0 0 1 3.4-3.4zM8.6 20h6.8",
});
export const MoonGlyph = glyph({ line: "M19.8 14.2A8.3 8.3 0 0 1 9.7 4.3a8.3 8.3 0 1 0 10.1 9.9z" });
export const MoreGlyph = glyph({
  solid:
    "M3.7 12a1.7 1.7 0 1 0 3.4 0a1.7 1.7 0 1 0 -3.4 0zM10.3 12a1.7 1.7 0 1 0 3.4 0a1.7 1.7 0 1 0 -3.4 0zM16.9 12a1.7 1.7 0 1 0 3.4 0a1.7 1.7 0 1 0 -3.4 0z",
});
export const PaletteGlyph = glyph({
  line: "M12 3.2a8.8 8.8 0 1 0 0 17.6c1.3 0 2-.9 2-1.9 0-1.5-1.3-1.7-1.3-2.9 0-.9.7-1.6 1.7-1.6h2.5a3.9 3.9 0 0 0 3.9-3.9c0-4.1-3.9-7.3-8.8-7.3z",
  solid:
    "M6.7 10.4a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0zM10.7 7.6a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0zM14.7 9.4a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0 -2.6 0z",
});
export const PaperclipGlyph = glyph({
  line: "M19.6 11.6l-7.2 7.2a4.9 4.9 0 0 1-7-7l7.4-7.3a3.3 3.3 0 0 1 4.7 4.6l-7.3 7.4a1.7 1.7 0 0 1-2.4-2.4l6.6-6.6",
});
export const PauseGlyph = glyph({
  solid:
    "M7.6 4.8h1.4a1.4 1.4 0 0 1 1.4 1.4v11.6a1.4 1.4 0 0 1 -1.4 1.4h-1.4a1.4 1.4 0 0 1 -1.4-1.4v-11.6a1.4 1.4 0 0 1 1.4-1.4zM15 4.8h1.4a1.4 1.4 0 0 1 1.4 1.4v11.6a1.4 1.4 0 0 1 -1.4 1.4h-1.4a1.4 1.4 0 0 1 -1.4-1.4v-11.6a1.4 1.4 0 0 1 1.4-1.4z",
});
export const PencilGlyph = glyph({ line: "M4 20l1-4.4L15.7 4.9a2.4 2.4 0 0 1 3.4 3.4L8.4 19zM13.7 6.9l3.4 3.4" });
export const PeopleGlyph = glyph({
  line: "M5.5 8.3a3.5 3.5 0 1 0 7 0a3.5 3.5 0 1 0 -7 0zM2.7 19.4c.5-3.6 2.9-5.6 6.3-5.6s5.8 2 6.3 5.6M15.9 5.1a3.5 3.5 0 0 1 0 6.4M18 14.3c1.9.8 3 2.6 3.3 5.1",
});
export const PersonAddGlyph = glyph({
  line: "M5.9 8a3.7 3.7 0 1 0 7.4 0a3.7 3.7 0 1 0 -7.4 0zM3 20c.5-3.8 3-5.9 6.6-5.9s6.1 2.1 6.6 5.9M19 8v5.6M16.2 10.8h5.6",
});
export const PersonCircleGlyph = glyph({
  line: "M2.9 12a9.1 9.1 0 1 0 18.2 0a9.1 9.1 0 1 0 -18.2 0zM9.1 9.7a2.9 2.9 0 1 0 5.8 0a2.9 2.9 0 1 0 -5.8 0zM6.4 18.9c.9-2.6 3-4.1 5.6-4.1s4.7 1.5 5.6 4.1",
});
export const PersonGlyph = glyph({
  line: "M8.1 8a3.9 3.9 0 1 0 7.8 0a3.9 3.9 0 1 0 -7.8 0zM4.8 20c.6-3.9 3.3-6 7.2-6s6.6 2.1 7.2 6",
});
export const PhoneFillGlyph = glyph({ line: HANDSET, solid: HANDSET });
export const PhoneGlyph = glyph({ line: HANDSET });
export const PinFillGlyph = glyph({
  line: "M9.2 3.6h5.6c.5 0 .8.4.8.9l-.6 4.7 2.9 2.7c.7.7.2 1.9-.8 1.9H6.9c-1 0-1.5-1.2-.8-1.9L9 9.2l-.6-4.7c0-.5.3-.9.8-.9zM12 13.8v6.6",
  solid:
    "M9.2 3.6h5.6c.5 0 .8.4.8.9l-.6 4.7 2.9 2.7c.7.7.2 1.9-.8 1.9H6.9c-1 0-1.5-1.2-.8-1.9L9 9.2l-.6-4.7c0-.5.3-.9.8-.9z",
});
export const PinGlyph = glyph({
  line: "M9.2 3.6h5.6c.5 0 .8.4.8.9l-.6 4.7 2.9 2.7c.7.7.2 1.9-.8 1.9H6.9c-1 0-1.5-1.2-.8-1.9L9 9.2l-.6-4.7c0-.5.3-.9.8-.9zM12 13.8v6.6",
});
export const PlayGlyph = glyph({
  solid: "M8 5.7v12.6c0 1 1.1 1.6 2 1.1l9.6-6.3c.8-.5.8-1.7 0-2.2L10 4.6c-.9-.5-2 .1-2 1.1z",
});
export const PlusGlyph = glyph({ line: "M12 5v14M5 12h14" });
export const PollGlyph = glyph({ line: "M6 19.6v-7M12 19.6V4.4M18 19.6V9" });
export const QrGlyph = glyph({
  line: "M5.7 3.8h2.8a1.9 1.9 0 0 1 1.9 1.9v2.8a1.9 1.9 0 0 1 -1.9 1.9h-2.8a1.9 1.9 0 0 1 -1.9-1.9v-2.8a1.9 1.9 0 0 1 1.9-1.9zM15.5 3.8h2.8a1.9 1.9 0 0 1 1.9 1.9v2.8a1.9 1.9 0 0 1 -1.9 1.9h-2.8a1.9 1.9 0 0 1 -1.9-1.9v-2.8a1.9 1.9 0 0 1 1.9-1.9zM5.7 13.6h2.8a1.9 1.9 0 0 1 1.9 1.9v2.8a1.9 1.9 0 0 1 -1.9 1.9h-2.8a1.9 1.9 0 0 1 -1.9-1.9v-2.8a1.9 1.9 0 0 1 1.9-1.9zM13.8 13.8h2.4M20.2 13.8v2.6M13.8 17.4v2.8M17.4 17.2v3h2.8",
});
export const QueueGlyph = glyph({
  line: "M3.5 13.2l2.2-6.6a2.8 2.8 0 0 1 2.7-1.9h7.2a2.8 2.8 0 0 1 2.7 1.9l2.2 6.6v3a3.2 3.2 0 0 1-3.2 3.2H6.7a3.2 3.2 0 0 1-3.2-3.2zM3.7 13.2h4.6a3.8 2.6 0 0 0 7.4 0h4.6",
});
export const QuoteGlyph = glyph({
  line: "M10 12.4H6.2a2 2 0 0 1-2-2V8.2a2 2 0 0 1 2-2H8a2 2 0 0 1 2 2v4.2c0 3-1.4 4.8-4 5.6M19.8 12.4H16a2 2 0 0 1-2-2V8.2a2 2 0 0 1 2-2h1.8a2 2 0 0 1 2 2v4.2c0 3-1.4 4.8-4 5.6",
});
export const RecapGlyph = glyph({
  line: "M8.2 3.4h7.6a3.8 3.8 0 0 1 3.8 3.8v9.6a3.8 3.8 0 0 1 -3.8 3.8h-7.6a3.8 3.8 0 0 1 -3.8-3.8v-9.6a3.8 3.8 0 0 1 3.8-3.8zM8.4 8.2v1.6M10.8 7v4M13.2 7.8v2.4M15.6 8.5v1M8.4 14.2h7.2M8.4 17h4.4",
});
export const RecordGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0z",
  solid: "M8 12a4 4 0 1 0 8 0a4 4 0 1 0 -8 0z",
});
export const RedoGlyph = glyph({ line: "M15.4 4.6L19.8 9l-4.4 4.4M19.4 9H9.6a5.2 5.2 0 0 0 0 10.4H14" });
export const RefreshGlyph = glyph({ line: "M19.6 12a7.6 7.6 0 1 1-2.4-5.5l2.2 2.1M19.6 4.4v4.3h-4.3" });
export const RepeatGlyph = glyph({
  line: "M4 11.4v-.6A3.8 3.8 0 0 1 7.8 7H19M16 3.8L19.2 7 16 10.2M20 12.6v.6a3.8 3.8 0 0 1-3.8 3.8H5M8 13.8L4.8 17 8 20.2",
});
export const ReplyGlyph = glyph({ line: "M9.8 5.2l-5.5 5.1 5.5 5.1M4.7 10.3h8.5a6.5 6.5 0 0 1 6.5 6.5v1.7" });
export const RoomGlyph = glyph({
  line: "M6.2 4h11.6a3.2 3.2 0 0 1 3.2 3.2v5a3.2 3.2 0 0 1 -3.2 3.2h-11.6a3.2 3.2 0 0 1 -3.2-3.2v-5a3.2 3.2 0 0 1 3.2-3.2zM10 9.7a2 2 0 1 0 4 0a2 2 0 1 0 -4 0zM5.4 20c1.7-1.1 3.9-1.6 6.6-1.6s4.9.5 6.6 1.6",
});
export const ScreenGlyph = glyph({
  line: "M6.4 4.4h11.2a3.4 3.4 0 0 1 3.4 3.4v5.4a3.4 3.4 0 0 1 -3.4 3.4h-11.2a3.4 3.4 0 0 1 -3.4-3.4v-5.4a3.4 3.4 0 0 1 3.4-3.4zM8.6 20h6.8M12 13.4V8M9.6 10l2.4-2.3L14.4 10",
});
export const SearchGlyph = glyph({ line: "M4 10.8a6.8 6.8 0 1 0 13.6 0a6.8 6.8 0 1 0 -13.6 0zM15.9 15.9L20.2 20.2" });
export const SelectGlyph = glyph({ line: CIRCLED_CHECK });
export const SendGlyph = glyph({ line: "M4.6 12h14M12.6 5.6L19 12l-6.4 6.4" });
export const ServerGlyph = glyph({
  line: "M6 4h12a2.4 2.4 0 0 1 2.4 2.4v1.8a2.4 2.4 0 0 1 -2.4 2.4h-12a2.4 2.4 0 0 1 -2.4-2.4v-1.8a2.4 2.4 0 0 1 2.4-2.4zM6 13.4h12a2.4 2.4 0 0 1 2.4 2.4v1.8a2.4 2.4 0 0 1 -2.4 2.4h-12a2.4 2.4 0 0 1 -2.4-2.4v-1.8a2.4 2.4 0 0 1 2.4-2.4z",
  solid: "M6.3 7.3a1.1 1.1 0 1 0 2.2 0a1.1 1.1 0 1 0 -2.2 0zM6.3 16.7a1.1 1.1 0 1 0 2.2 0a1.1 1.1 0 1 0 -2.2 0z",
});
export const SettingsGlyph = glyph({
  line: "M5.8 12a6.2 6.2 0 1 0 12.4 0a6.2 6.2 0 1 0 -12.4 0zM9.8 12a2.2 2.2 0 1 0 4.4 0a2.2 2.2 0 1 0 -4.4 0zM12 3v2.6M12 18.4V21M3 12h2.6M18.4 12H21M5.6 5.6l1.9 1.9M16.5 16.5l1.9 1.9M5.6 18.4l1.9-1.9M16.5 7.5l1.9-1.9",
});
export const ShapesGlyph = glyph({
  line: "M6.4 9.6h5a3 3 0 0 1 3 3v5a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3zM9.6 6.4a5.8 5.8 0 1 1 8 8",
});
export const ShieldGlyph = glyph({
  line: "M12 3.2l6.2 2.3a1.7 1.7 0 0 1 1.1 1.6v4.5c0 4.3-2.8 7.5-7.3 9.2-4.5-1.7-7.3-4.9-7.3-9.2V7.1a1.7 1.7 0 0 1 1.1-1.6zM8.9 11.9l2.2 2.2 4-4.3",
});
export const SignOutGlyph = glyph({
  line: "M10.4 4H7.6A3.4 3.4 0 0 0 4.2 7.4v9.2A3.4 3.4 0 0 0 7.6 20h2.8M10 12h10M16 7.8l4.2 4.2-4.2 4.2",
});
export const SlidersGlyph = glyph({
  line: "M4 7.5h8M17 7.5h3M4 16.5h3M12 16.5h8M12 7.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0 -5 0zM7 16.5a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0 -5 0z",
});
export const SmileGlyph = glyph({
  line: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0 -18 0zM8 14.1c.9 1.5 2.3 2.3 4 2.3s3.1-.8 4-2.3",
  solid:
    "M7.75 9.7a1.25 1.25 0 1 0 2.5 0a1.25 1.25 0 1 0 -2.5 0zM13.75 9.7a1.25 1.25 0 1 0 2.5 0a1.25 1.25 0 1 0 -2.5 0z",
});
export const SpaceGlyph = glyph({ line: CUBE, lineWidth: 1.8 });
export const SparkleGlyph = glyph({
  solid: "M12 2.8c.9 5.6 3.6 8.3 9.2 9.2-5.6.9-8.3 3.6-9.2 9.2-.9-5.6-3.6-8.3-9.2-9.2 5.6-.9 8.3-3.6 9.2-9.2z",
});
export const SpeakerGlyph = glyph({
  line: "M4 10.6v2.8A1.6 1.6 0 0 0 5.6 15h2l3.8 3.4c.6.6 1.6.1 1.6-.7V6.3c0-.8-1-1.3-1.6-.7L7.6 9h-2A1.6 1.6 0 0 0 4 10.6zM16.4 9.2a4 4 0 0 1 0 5.6M18.8 6.4a8 8 0 0 1 0 11.2",
});
export const SpeechGlyph = glyph({
  line: "M6.8 4h10.4A3.8 3.8 0 0 1 21 7.8v5.8a3.8 3.8 0 0 1-3.8 3.8h-5l-4 3.2c-.6.5-1.5.1-1.5-.7v-2.5A3.8 3.8 0 0 1 3 13.6V7.8A3.8 3.8 0 0 1 6.8 4z",
});
export const StickerGlyph = glyph({
  line: "M8.4 4h7.2A4.4 4.4 0 0 1 20 8.4V13l-7 7H8.4A4.4 4.4 0 0 1 4 15.6V8.4A4.4 4.4 0 0 1 8.4 4zM19.6 13H16.4a3.4 3.4 0 0 0-3.4 3.4v3.2",
});
export const StopGlyph = glyph({
  solid:
    "M8.8 6h6.4a2.8 2.8 0 0 1 2.8 2.8v6.4a2.8 2.8 0 0 1 -2.8 2.8h-6.4a2.8 2.8 0 0 1 -2.8-2.8v-6.4a2.8 2.8 0 0 1 2.8-2.8z",
});
export const StrikethroughGlyph = glyph({
  line: "M4 12h16M16.6 7.2c-.6-1.8-2.2-2.8-4.6-2.8-2.6 0-4.4 1.4-4.4 3.5 0 .4.1.8.2 1.1M7 16.4c.6 2.1 2.4 3.2 5.1 3.2 2.8 0 4.7-1.4 4.7-3.6 0-.4 0-.7-.1-1",
});
export const TabletGlyph = glyph({
  line: "M6.2 5h11.6a3.4 3.4 0 0 1 3.4 3.4v7.2a3.4 3.4 0 0 1 -3.4 3.4h-11.6a3.4 3.4 0 0 1 -3.4-3.4v-7.2a3.4 3.4 0 0 1 3.4-3.4zM10.4 15.8h3.2",
});
export const ThreadGlyph = glyph({
  line: "M3.6 5.4a2.4 2.4 0 1 0 4.8 0a2.4 2.4 0 1 0 -4.8 0zM15.6 10.2a2.4 2.4 0 1 0 4.8 0a2.4 2.4 0 1 0 -4.8 0zM15.6 18.6a2.4 2.4 0 1 0 4.8 0a2.4 2.4 0 1 0 -4.8 0zM6 7.8v7.1a3.7 3.7 0 0 0 3.7 3.7h5.9M6 7.8a2.4 2.4 0 0 0 2.4 2.4h7.2",
});
export const TrashGlyph = glyph({
  line: "M4.4 6.7h15.2M9.3 6.5V5.2a1.7 1.7 0 0 1 1.7-1.7h2a1.7 1.7 0 0 1 1.7 1.7v1.3M6.2 7l.7 10.7a3 3 0 0 0 3 2.8h4.2a3 3 0 0 0 3-2.8L17.8 7M10.2 11.2v4.9M13.8 11.2v4.9",
});
export const UndoGlyph = glyph({ line: "M8.6 4.6L4.2 9l4.4 4.4M4.6 9h9.8a5.2 5.2 0 0 1 0 10.4H10" });
export const UnreadBubbleGlyph = glyph({
  line: "M13.4 4.6H6.8A3.8 3.8 0 0 0 3 8.4v5.4a3.8 3.8 0 0 0 3.7 3.8v2.3c0 .8.9 1.2 1.5.7l4-3h5a3.8 3.8 0 0 0 3.8-3.8v-2.4",
  solid: "M16 5.6a3 3 0 1 0 6 0a3 3 0 1 0 -6 0z",
});
export const UploadGlyph = glyph({ line: "M12 15.3V4.1M7.4 8.3L12 3.9l4.6 4.4M4.6 19.9h14.8" });
export const VacationGlyph = glyph({
  line: "M12 4.4a8.6 8.6 0 0 1 8.6 7.6c-1.9-1.5-4-1.5-5.7 0-1.8-1.5-4-1.5-5.8 0-1.7-1.5-3.8-1.5-5.7 0A8.6 8.6 0 0 1 12 4.4zM12 3v1.4M12 11.4v6.4a2.2 2.2 0 0 0 4.4 0",
});
export const VideoCameraGlyph = glyph({
  line: "M6.4 6h5.4a3.6 3.6 0 0 1 3.6 3.6v4.8a3.6 3.6 0 0 1 -3.6 3.6h-5.4a3.6 3.6 0 0 1 -3.6-3.6v-4.8a3.6 3.6 0 0 1 3.6-3.6zM15.4 10.9l3.9-2.6c.8-.5 1.9 0 1.9 1v5.4c0 1-1.1 1.5-1.9 1l-3.9-2.6",
});
export const VideoOffGlyph = glyph({
  line: "M10.4 6h1.4a3.6 3.6 0 0 1 3.6 3.6v1.3l3.9-2.6c.8-.5 1.9 0 1.9 1v5.4c0 .6-.4 1-.9 1.2M15 16a3.6 3.6 0 0 1-3.2 2H6.4a3.6 3.6 0 0 1-3.6-3.6V9.6A3.6 3.6 0 0 1 6 6M4 4l16 16",
});
