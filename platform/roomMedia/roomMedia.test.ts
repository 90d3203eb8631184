/*
 * Runs the media program as a child process against small TCP servers that pose as cameras, and
 * checks the status in the first line it prints. startCamera listens on a free loopback port and
 * counts connections, so a camera that refused can be told from one that was never called.
 * statusOf starts a fresh program for each URL, writes one start request and reads one reply.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { expect, onTestFinished, test } from "vitest";
import { findProgram } from "../../scripts/chromium.ts";

const ffmpeg = findProgram("ffmpeg") ?? "";

/** A camera that gives every request the same answer, and counts who asked. */
async function startCamera(answer: string) {
  const camera = { calls: 0, address: "" };
  const server = createServer((socket) => {
    camera.calls++;
    socket
      .on("error", () => {})
      .on("data", (request) => {
        // RTSP pairs replies with requests by CSeq, so the header is copied back as it came:
        // `CSeq: 2` in, `CSeq: 2` out.
        const [number] = /CSeq: \d+/.exec(String(request)) ?? [];
        socket.write(`RTSP/1.0 ${answer}\r\n${number}\r\n\r\n`);
      });
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  camera.address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  return camera;
}

async function statusOf(url: string, network: string): Promise<string> {
  const program = spawn(process.execPath, [join(import.meta.dirname, "roomMedia.ts"), "--ffmpeg", ffmpeg], {
    env: {},
    stdio: ["pipe", "pipe", "ignore"],
  });
  // The program runs until its input ends, so ending stdin is what shuts it down.
  onTestFinished(() => void program.stdin.end());
  const source = { url, destinations: [network] };
  program.stdin.write(`${JSON.stringify({ id: "1", action: "start", generation: 1, source })}\n`);
  const [line] = (await once(createInterface(program.stdout), "line")) as [string];
  return (JSON.parse(line) as { status: string }).status;
}

test.skipIf(!ffmpeg)(
  "a camera is called only in its own network, refused by its word, and followed nowhere",
  async () => {
    const [strict, wandering] = await Promise.all([
      startCamera('401 Unauthorized\r\nWWW-Authenticate: Basic realm="camera"'),
      startCamera("302 Found\r\nLocation: rtsp://127.0.0.1:1/other"),
    ]);
    expect(await statusOf(`rtsp://${strict.address}/`, "192.168.10.0/24")).toBe("camera_destination_blocked");
    expect(strict.calls).toBe(0);
    expect(await statusOf(`rtsp://guest:guess@${strict.address}/`, "127.0.0.1")).toBe("camera_authentication");
    expect(await statusOf(`rtsp://${wandering.address}/`, "127.0.0.1")).toBe("camera_destination_blocked");
  },
);
