export type Codec = keyof typeof CODECS;

// Nothing here estimates bandwidth. Without a starting rate a page would creep up from 300 kbit/s.
const START_RATE = "x-google-start-bitrate=5000";

/** `offered` finds the payload type under which a page offers the codec; `payloadType` is the one we offer. */
export const CODECS = {
  opus: {
    mime: "audio/opus",
    payloadType: 111,
    ticksPerMs: 48,
    format: "opus/48000/2",
    parameters: "minptime=10;useinbandfec=1",
    offered: /rtpmap:(\d+) opus\//i,
  },
  vp8: {
    mime: "video/VP8",
    payloadType: 96,
    ticksPerMs: 90,
    format: "VP8/90000",
    parameters: START_RATE,
    offered: /rtpmap:(\d+) vp8\//i,
  },
  h264: {
    mime: "video/H264",
    payloadType: 102,
    ticksPerMs: 90,
    format: "H264/90000",
    parameters: `level-asymmetry-allowed=1;packetization-mode=1;profile-level-id=42e01f;${START_RATE}`,
    offered: /fmtp:(\d+) .*packetization-mode=1;profile-level-id=42e01f/i,
  },
};
