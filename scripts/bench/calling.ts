// The two sides of the calls' measurements: Марина rings, and Павел answers in the messenger or on a bare page.
import type { Page } from "playwright";
import { openBareCallPage } from "../../e2e/harness/bareCallPage.ts";
import type { Call, CallConfig } from "../../client/records/call.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { callerAs } from "../../platform/messenger/testClient.ts";
import type { Stage } from "./measurement.ts";
import { openWorkplace, type Workplace } from "./workplace.ts";

export interface Callee extends AsyncDisposable {
  page: Page;
  /** Марина rings with video. Gives the time from the answer to her first frame. */
  answer(): Promise<number>;
  hangUp(): Promise<void>;
}

interface BareCall {
  address: string;
  callId: string;
  accessToken: string;
}

declare global {
  /** When a video element that `selector` finds has presented a frame. */
  var firstFrameIn: (selector: string) => Promise<number>;
}

const { pavel, marina } = PEOPLE;
/** The time in which a person gets to the button. */
const RINGING_MS = 700;

/** The policy only watches, so that both sides send full video from the first second and throughout. */
export async function openCallWorkplace(stage: Stage): Promise<Workplace> {
  const workplace = await openWorkplace(stage, { chats: 50, histories: [80] });
  const { settings } = workplace.server;
  settings.callReliability = { ...settings.callReliability, mode: "observe" };
  // A bare page holds no socket.
  settings.vanishSeconds = 600;
  return workplace;
}

export async function openMessengerCallee(stage: Stage): Promise<Callee> {
  const workplace = await openCallWorkplace(stage);
  const page = await workplace.openAtChat(0);
  await page.evaluate(installFrameWatch);
  return {
    page,
    async answer() {
      await workplace.server.calls.start(marina.id, pavel.id, "video");
      const button = page.getByRole("button", { name: "Принять", exact: true });
      await button.waitFor();
      await page.waitForTimeout(RINGING_MS);
      return button.evaluate(async (element: HTMLElement) => {
        const pressedAt = performance.now();
        element.click();
        return (await firstFrameIn(".callTile:not(.localParticipantTile) video")) - pressedAt;
      });
    },
    async hangUp() {
      await workplace.server.calls.leave(marina.id);
      await page.locator(".activeRoomSurface").waitFor({ state: "detached" });
    },
    [Symbol.asyncDispose]: () => workplace[Symbol.asyncDispose](),
  };
}

export async function openBareCallee(stage: Stage): Promise<Callee> {
  const workplace = await openCallWorkplace(stage);
  const { server } = workplace;
  const { accessToken } = server.mintSession(pavel.id);
  const { config } = await callerAs(server, pavel)<{ config: CallConfig }>("GET /v1/calls/config");
  const page = await openBareCallPage(stage.browser, server.origin);
  await page.addStyleTag({ content: "video { width: 380px; height: 380px } .speaks { outline: 2px solid green }" });
  await page.evaluate(installFrameWatch);
  return {
    page,
    async answer() {
      const { id } = await server.calls.start(marina.id, pavel.id, "video");
      await page.waitForTimeout(RINGING_MS);
      return page.evaluate(answerBarely, { address: config.livekit_url ?? "", callId: id, accessToken });
    },
    async hangUp() {
      await server.calls.leave(marina.id);
      await page.evaluate(() => bareRoom.disconnect());
    },
    async [Symbol.asyncDispose]() {
      await page.close();
      await workplace[Symbol.asyncDispose]();
    },
  };
}

/** Until the own camera is in the room too. */
export async function waitForBothPictures(page: Page): Promise<void> {
  await page.waitForFunction(
    () => [...document.querySelectorAll("video")].filter(({ currentTime }) => currentTime > 0).length === 2,
    null,
    { polling: 100 },
  );
}

function installFrameWatch(): void {
  window.firstFrameIn = (selector) =>
    new Promise((resolve, reject) => {
      const deadline = setTimeout(() => reject(new Error("No frame came")), 20_000);
      const observer = new MutationObserver(() => {
        document.querySelector<HTMLVideoElement>(selector)?.requestVideoFrameCallback((_, { presentationTime }) => {
          observer.disconnect();
          clearTimeout(deadline);
          resolve(presentationTime);
        });
      });
      observer.observe(document.body, { childList: true, subtree: true });
    });
}

/** Sends what the messenger sends, and as often reads the statistics, polls the call, and shows the clock and who speaks. */
async function answerBarely({ address, callId, accessToken }: BareCall): Promise<number> {
  const pressedAt = performance.now();
  const firstFrame = firstFrameIn("video.remote");
  async function request(path: string, init?: RequestInit) {
    const headers = { authorization: `Bearer ${accessToken}`, "content-type": "application/json" };
    const reply = await fetch(`/v1/calls/${callId}${path}`, { ...init, headers });
    return ((await reply.json()) as { call: Call }).call;
  }
  const { join_token = "" } = await request("/answer", { method: "POST", body: '{"video_enabled":true}' });

  const { AudioPresets, Room, VideoPresets } = LivekitClient;
  const { resolution, encoding: videoEncoding } = VideoPresets.h1080;
  const room = (window.bareRoom = new Room({
    adaptiveStream: true,
    dynacast: true,
    videoCaptureDefaults: { resolution },
    publishDefaults: { videoCodec: "h264", simulcast: true, videoEncoding, audioPreset: AudioPresets.speech },
  }));
  const clock = document.body.appendChild(document.createElement("p"));
  const pictures = new Map<string, HTMLElement>();
  const timers = [
    setInterval(() => (clock.textContent = `${Math.round((performance.now() - pressedAt) / 1000)}`), 1000),
    setInterval(() => void request(""), 3000),
    setInterval(async () => {
      const { publisher, subscriber } = room.engine.pcManager ?? {};
      for (const connection of [publisher, subscriber]) void new Map(await connection?.getStats());
    }, 2000),
  ];
  room
    .on("trackSubscribed", (track, _, { identity }) => {
      const element = document.body.appendChild(track.attach());
      element.className = "remote";
      if (track.kind === "video") pictures.set(identity, element);
    })
    .on("localTrackPublished", ({ videoTrack }, { identity }) => {
      if (videoTrack) pictures.set(identity, document.body.appendChild(videoTrack.attach()));
    })
    .on("activeSpeakersChanged", (speakers) => {
      const speaking = speakers.map(({ identity }) => identity);
      for (const [identity, picture] of pictures) picture.classList.toggle("speaks", speaking.includes(identity));
    })
    .on("disconnected", () => {
      for (const timer of timers) clearInterval(timer);
      document.body.replaceChildren();
    });
  await room.connect(address, join_token);
  await room.localParticipant.enableCameraAndMicrophone();
  return (await firstFrame) - pressedAt;
}
