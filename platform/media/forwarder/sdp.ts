// The session descriptions that pages get are written here, not by the engine.
import { type Codec, CODECS } from "./codecs.ts";
import { SENDING_TIME_EXTENSION } from "./mediaPackets.ts";

/** The lines of one media or data section, its "m=" line first. */
export type Section = string[];

export interface OfferedSection {
  text: string;
  mid: string;
  sends: boolean;
  trackId: string;
}

/** A place for one track in what a page receives. */
export interface Slot {
  codec: Codec;
  stream?: { id: string; trackId: string; ssrc: number };
}

const DATA_SECTION = ["m=application 9 UDP/DTLS/SCTP webrtc-datachannel", "a=sctp-port:5000"];
const SENDING_TIME = `a=extmap:${SENDING_TIME_EXTENSION} http://www.webrtc.org/experiments/rtp-hdrext/abs-send-time`;
const READ_EXTENSIONS = {
  audio: /^a=extmap:.*(sdes:mid|ssrc-audio-level)/gm,
  video: /^a=extmap:.*(sdes:mid|sdes:rtp-stream-id|abs-send-time|transport-wide-cc-extensions-01)/gm,
};

export function offeredSections(sdp: string): OfferedSection[] {
  const [, ...sections] = sdp.split(/^(?=m=)/m);
  return sections.map((text) => ({
    text,
    mid: attribute(text, "mid"),
    sends: /^a=send/m.test(text),
    trackId: attribute(text, "msid").split(" ")[1] ?? "",
  }));
}

/** The numbers of the packets' header extensions, by the last word of their names. */
export function extensionNumbers(sdp: string): Map<string, number> {
  return new Map(
    sdp.matchAll(/extmap:(\d+) \S+[:/]([\w-]+)\r/g).map(([, number, name = ""]) => [name, Number(number)]),
  );
}

/** The page encodes with the codec that is named here. */
export function answerSection({ text, mid, sends }: OfferedSection, wanted: Codec | undefined): Section {
  if (text.startsWith("m=application")) return [...DATA_SECTION, `a=mid:${mid}`];
  const isAudio = text.startsWith("m=audio");
  const codec = isAudio ? "opus" : wanted === "h264" ? "h264" : "vp8";
  const payloadType = Number(CODECS[codec].offered.exec(text)?.[1] ?? CODECS[codec].payloadType);
  if (/^m=\w+ 0 /.test(text)) return [...mediaSection(codec, payloadType, 0), `a=mid:${mid}`, "a=inactive"];
  const layers = text.match(/^a=(rid:\w+ send|simulcast:send .*(?=\r))/gm) ?? [];
  return [
    ...mediaSection(codec, payloadType),
    ...(isAudio ? [] : [`a=rtcp-fb:${payloadType} transport-cc`]),
    `a=mid:${mid}`,
    sends ? "a=recvonly" : "a=inactive",
    ...(text.match(READ_EXTENSIONS[isAudio ? "audio" : "video"]) ?? []),
    ...layers.map((line) => line.replace("send", "recv")),
  ];
}

/** The data channels, then one section for each slot. */
export function offerSections(slots: Slot[]): Section[] {
  const media = slots.map(({ codec, stream }, index) => [
    ...mediaSection(codec, CODECS[codec].payloadType),
    ...(codec === "opus" ? [] : [`a=rtcp-fb:${CODECS[codec].payloadType} goog-remb`, SENDING_TIME]),
    `a=mid:${index + 1}`,
    ...(stream
      ? ["a=sendonly", `a=msid:${stream.id} ${stream.trackId}`, `a=ssrc:${stream.ssrc} cname:forwarder`]
      : ["a=inactive"]),
  ]);
  return [[...DATA_SECTION, "a=mid:0"], ...media];
}

/** A page's description as the engine is told it: one track, and none of the page's candidates. */
export function forEngine(sdp: string): string {
  const transport = ["ice-ufrag", "ice-pwd", "fingerprint", "setup"].map((name) => `a=${name}:${attribute(sdp, name)}`);
  const media = [...mediaSection("vp8", CODECS.vp8.payloadType), "a=mid:media", "a=sendrecv"];
  return describe([media, [...DATA_SECTION, "a=mid:0"]], transport);
}

export function transportLines(sdp: string): string[] {
  return [...new Set(sdp.match(/^a=(ice-ufrag|ice-pwd|fingerprint|setup|candidate):.*(?=\r)/gm))];
}

export function describe(sections: Section[], transport: string[]): string {
  const open = sections.filter(([head]) => head?.includes(" 9 "));
  const bundle = `a=group:BUNDLE ${open.map((lines) => attribute(lines.join("\n"), "mid")).join(" ")}`;
  const body = sections.flatMap(([head, ...lines]) => [head, "c=IN IP4 127.0.0.1", ...transport, ...lines]);
  return ["v=0", "o=- 1 1 IN IP4 127.0.0.1", "s=-", "t=0 0", bundle, ...body, ""].join("\r\n");
}

function mediaSection(codec: Codec, type: number, port = 9): Section {
  const { format, parameters } = CODECS[codec];
  const lines = ["a=rtcp-mux", "a=rtcp-rsize", `a=rtpmap:${type} ${format}`];
  if (parameters) lines.push(`a=fmtp:${type} ${parameters}`);
  if (codec !== "opus") lines.push(`a=rtcp-fb:${type} nack pli`);
  return [`m=${codec === "opus" ? "audio" : "video"} ${port} UDP/TLS/RTP/SAVPF ${type}`, ...lines];
}

function attribute(sdp: string, name: string): string {
  return new RegExp(`^a=${name}:(.*?)\\r?$`, "m").exec(sdp)?.[1] ?? "";
}
