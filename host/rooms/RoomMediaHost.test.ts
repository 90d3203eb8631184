import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import { expect, onTestFinished, test, vi } from "vitest";
import { type MediaProcess, RoomMediaHost } from "./RoomMediaHost.ts";

type Request = { id: string; action: string; generation: number };

class FakeProgram extends EventEmitter {
  readonly pid = 1;
  exitCode: number | null = null;
  signalCode: string | null = null;
  readonly stdin = new PassThrough();
  readonly stdout = new PassThrough();
  readonly requests: Request[] = [];
  /** Survives even being killed. */
  isImmortal = false;
  isDeaf = false;

  constructor() {
    super();
    this.stdin.setEncoding("utf8").on("data", (line: string) => this.requests.push(JSON.parse(line)));
    this.stdin.on("end", () => !this.isDeaf && this.exit());
  }

  kill = vi.fn(() => !this.isImmortal && this.exit());

  exit(): void {
    this.exitCode = 0;
    this.emit("exit");
  }

  /** Answers the last request. */
  say(message: object): void {
    this.stdout.write(`${JSON.stringify({ ...this.requests.at(-1), status: "ok", ...message })}\n`);
  }
}

function mediaHost() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const programs: FakeProgram[] = [];
  const statuses: string[] = [];
  const media = new RoomMediaHost({
    binary: "room-media",
    ffmpeg: "ffmpeg",
    readSource: (id) => ({ url: `rtsp://${id}/`, destinations: [] }),
    onStatus: ({ generation, status }) => void statuses.push(`${generation} ${status}`),
    spawnProcess: () => {
      programs.push(new FakeProgram());
      return programs.at(-1) as unknown as MediaProcess;
    },
  });
  const settle = () => vi.advanceTimersByTimeAsync(1);
  async function started(operation = "one") {
    const starting = media.start("hall", operation);
    await settle();
    programs.at(-1)?.say({ offer: "offer", resources: { heap_bytes: 10, goroutines: 2 } });
    expect(await starting).toEqual({ generation: programs.length, offer: "offer" });
  }
  return { media, programs, statuses, settle, started };
}

test("of two starts the later one wins, and an old stop does not touch it", async () => {
  const { media, programs, started, settle } = mediaHost();
  await started("old");
  const overtaken = expect(media.start("hall", "lost")).rejects.toThrow("stale_generation");
  await started("new");
  await overtaken;
  expect(programs.map(({ exitCode }) => exitCode)).toEqual([0, null]);
  await media.stop("old");
  await expect(media.renew(1)).rejects.toThrow("stale_generation");
  await expect(media.start("hall", "under_score")).rejects.toThrow("invalid_command");
  programs[1]?.say({ resources: { heap_bytes: 17 * 1024 ** 3, goroutines: 1 } });
  await settle();
  expect(media.resourceSnapshot()).toEqual({ heap_bytes: 10, goroutines: 2 });
  await media.stop("new");
  expect(media.resourceSnapshot()).toEqual({ heap_bytes: 0, goroutines: 0 });
});

test.each<[what: string, fail: (program: FakeProgram | undefined) => unknown, told: string[]]>([
  [
    "says what the camera refused",
    (program) => program?.say({ status: "camera_authentication" }),
    ["1 camera_authentication"],
  ],
  ["ends by itself", (program) => program?.exit(), ["1 camera_media_failed"]],
  ["writes rubbish", (program) => program?.stdout.write("panic!\n"), []],
  ["writes without end", (program) => program?.stdout.write("x".repeat(99_000)), []],
  ["is silent", () => vi.advanceTimersByTimeAsync(10_000), []],
])("a start fails when the program %s", async (_what, fail, told) => {
  const { media, programs, statuses, settle } = mediaHost();
  const refused = expect(media.start("hall", "one")).rejects.toThrow(/^camera_/);
  await settle();
  await fail(programs[0]);
  await settle();
  await refused;
  expect(statuses).toEqual(told);
});

test("a program that does not listen is killed, and one that survives that is the last", async () => {
  const { media, programs, started } = mediaHost();
  await started();
  Object.assign(programs[0] ?? {}, { isDeaf: true });
  const stopping = media.stop();
  await vi.advanceTimersByTimeAsync(2000);
  await stopping;
  expect(programs[0]?.kill).toHaveBeenCalledOnce();

  await started();
  Object.assign(programs[1] ?? {}, { isDeaf: true, isImmortal: true });
  const failing = expect(media.stop()).rejects.toThrow("camera_media_failed");
  await vi.advanceTimersByTimeAsync(4000);
  await failing;
  await expect(media.start("hall", "two")).rejects.toThrow("camera_media_failed");
  expect(programs).toHaveLength(2);
});
