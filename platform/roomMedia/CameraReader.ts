/*
 * Runs FFmpeg as a child process that reads one camera and sends H.264 over RTP to a local UDP
 * socket, whose packets go on to a callback. The socket is bound first, because its port is part
 * of FFmpeg's arguments. FFmpeg's error output is collected along the way and gives both the codec
 * check and the reason for a failure. Trouble before the first packet rejects open(); later
 * trouble becomes a "failure" event. One reader serves one opening, as close() also closes its
 * socket.
 */
import { type ChildProcessByStdio, spawn } from "node:child_process";
import { createSocket } from "node:dgram";
import { EventEmitter, once } from "node:events";
import type { Readable, Writable } from "node:stream";
import { TEST_CAMERA } from "./findCamera.ts";
import { PAYLOAD_TYPE, SSRC } from "./PictureLink.ts";

/** FFmpeg's words for what went wrong, each with ours. */
const FAILURES: [words: RegExp, status: string][] = [
  [/401 Unauthorized|403 Forbidden|authorization failed/i, "camera_authentication"],
  [
    /Connection (refused|timed out)|No route|unreachable|404 Not Found|Immediate exit|Input\/output error/i,
    "camera_connection_failed",
  ],
];

/**
 * Spelled as FFmpeg prints them, since they are compared with its output.
 */
const CAMERA_CODECS = ["h264", "hevc"];
const OPENING_MS = 9000;
const MAX_WORDS = 20_000;

/** FFmpeg, which reads the camera and sends its picture as packets that a browser can show. "failure" ends an open one. */
export class CameraReader extends EventEmitter<{ failure: [status: string] }> {
  readonly #ffmpeg: string;
  readonly #socket = createSocket("udp4");
  readonly #onPacket: (packet: Buffer) => void;
  #process: ChildProcessByStdio<Writable, null, Readable> | null = null;
  #words = "";

  constructor(ffmpeg: string, onPacket: (packet: Buffer) => void) {
    super();
    this.#ffmpeg = ffmpeg;
    this.#onPacket = onPacket;
  }

  /** Settles with the first packet. */
  async open(url: string): Promise<void> {
    await once(this.#socket.bind(0, "127.0.0.1"), "listening");
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    let isOpen = false;
    const fail = (status: string) => {
      if (isOpen) this.emit("failure", status);
      else reject(new Error(status));
    };
    this.#socket.on("message", (packet) => {
      // Control packets neither count as a picture nor reach the callback.
      if (isControlPacket(packet)) return;
      isOpen = true;
      resolve();
      this.#onPacket(packet);
    });
    // The empty environment keeps this server's own variables from the child.
    const program = spawn(this.#ffmpeg, this.#arguments(url), { env: {}, stdio: ["pipe", "ignore", "pipe"] });
    this.#process = program;
    program.on("error", () => fail("camera_media_failed"));
    program.on("exit", () => fail(this.#failure()));
    // FFmpeg may end before it has read its input. The write then fails, and without a listener
    // that error would bring down the whole process.
    program.stdin.on("error", () => {}).end(isTestCamera(url) ? "" : playlistOf(url));
    program.stderr.setEncoding("utf8").on("data", (words: string) => {
      // Output comes in pieces that may split a phrase, so the search runs over the joined text,
      // of which the last 20,000 characters are kept.
      this.#words = (this.#words + words).slice(-MAX_WORDS);
      // Only the camera's own address was checked, and FFmpeg would follow it anywhere.
      if (this.#words.includes("Redirecting to")) fail("camera_destination_blocked");
      // From "Input #0 … Video: h264 (High)" this takes h264. Starting at the input keeps it from
      // picking the libx264 output, which is listed later.
      const [, codec = ""] = /Input #0[^]*?Video: (\w+)/.exec(this.#words) ?? [];
      if (codec && !isTestCamera(url) && !CAMERA_CODECS.includes(codec)) fail("camera_codec_unsupported");
    });
    // After a timeout FFmpeg still runs and the socket is still bound, so the caller has to
    // close() the reader after a failed open() too.
    const patience = setTimeout(() => reject(new Error("camera_connection_failed")), OPENING_MS);
    await promise.finally(() => clearTimeout(patience));
  }

  close(): void {
    this.removeAllListeners();
    // The listeners go first, so that the exit caused by this kill is not reported as a failure.
    this.#process?.removeAllListeners().kill("SIGKILL");
    this.#process = null;
    this.#socket.close();
  }

  #arguments(url: string): string[] {
    const { port } = this.#socket.address();
    const input = isTestCamera(url)
      ? ["-re", "-f", "lavfi", "-i", "testsrc2=s=1280x720:r=25"]
      : // The address holds the camera's password, and every user of this computer can read a program's arguments.
        ["-f", "concat", "-safe", "0", "-protocol_whitelist", "pipe,rtsp,rtp,tcp,udp", "-i", "pipe:0"];
    return [
      ...["-hide_banner", "-nostats", ...input, "-an", "-c:v", "libx264", "-preset", "ultrafast"],
      ...["-tune", "zerolatency", "-profile:v", "baseline", "-pix_fmt", "yuv420p", "-g", "25", "-b:v", "2M"],
      ...["-f", "rtp", "-payload_type", String(PAYLOAD_TYPE), "-ssrc", String(SSRC)],
      // Connected, so that it ends when nobody is left to take its packets.
      `rtp://127.0.0.1:${port}?rtcpport=${port}&pkt_size=1200&connect=1`,
    ];
  }

  /**
   * The first matching entry wins: output with both "401 Unauthorized" and "Input/output error"
   * gives camera_authentication. Words that match nothing give the general status.
   */
  #failure(): string {
    const [, status = "camera_media_failed"] = FAILURES.find(([words]) => words.test(this.#words)) ?? [];
    return status;
  }
}

function isTestCamera(url: string): boolean {
  return url === TEST_CAMERA;
}

/**
 * A quote in the address would end the quoted file name early, so it is written as %27.
 */
function playlistOf(url: string): string {
  return `ffconcat version 1.0\nfile '${url.replaceAll("'", "%27")}'\noption rtsp_transport tcp\n`;
}

/**
 * RTP and RTCP share one port here and are told apart by the second byte. A sender report has 200
 * there and is control. In RTP the byte holds the marker bit and the payload type, so type 96
 * gives 96 or 224, both outside the range; types 64 to 95 with the marker set would be mistaken
 * for control.
 */
function isControlPacket(packet: Buffer): boolean {
  const type = packet[1] ?? 0;
  return type >= 192 && type <= 223;
}
