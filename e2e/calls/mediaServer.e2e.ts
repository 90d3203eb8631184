/*
 * Checks the media server through bare pages that join a call's room directly, without the
 * messenger's own interface. The call fixture places a call as pavel over HTTP and lends out
 * enter() and answer(), which open pages on his token or on marina's. Tests then watch two things:
 * the media that a page plays, and bareRoomLog, where the page notes speakers, data, reconnects
 * and disconnects. The last group has no page for marina, and the server answers and publishes in
 * her place.
 */
import type { Page } from "playwright";
import { describe, expect } from "vitest";
import type { Call, CallConfig } from "../../client/records/call.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { callerAs } from "../../platform/messenger/testClient.ts";
import { enterRoom, openBareCallPage, type RoomEntry } from "../harness/bareCallPage.ts";
import { capturedTracks, expectMedia, liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { test as flowTest } from "../harness/fixtures.ts";

const { pavel, marina } = PEOPLE;
const SEES_AND_HEARS = { sound: true, pictures: 1 };

type Request = ReturnType<typeof callerAs>;

interface PlacedCall {
  id: string;
  asPavel: Request;
  /** A new bare page, in the call's room with this token: without one, Павел's. */
  enter(entry?: Partial<RoomEntry>): Promise<Page>;
  /** Gives Марина's token. */
  answer(): Promise<string | undefined>;
}

/**
 * Every test that asks for it gets a newly placed video call. Pages opened through enter() are
 * gathered in one list and closed when the test is over.
 */
const test = flowTest.extend<{ call: PlacedCall }>({
  call: async ({ browser, server }, provide) => {
    // A bare page neither holds a socket nor polls.
    server.settings.vanishSeconds = 600;
    const asPavel = callerAs(server, pavel);
    const { config } = await asPavel<{ config: CallConfig }>("GET /v1/calls/config");
    const body = { conversation_id: CHATS.pavelMarina.id, kind: "video" };
    const { id, join_token = "" } = (await asPavel<{ call: Call }>("POST /v1/calls", body)).call;
    const pages: Page[] = [];
    await provide({
      id,
      asPavel,
      // The page is listed before it joins, so it is closed even if joining fails. The entry is
      // spread last: { token, codec: "h264" } keeps the default url and replaces the token. A
      // token passed as undefined also replaces pavel's and does not fall back to it.
      async enter(entry) {
        const page = await openBareCallPage(browser, server.origin);
        pages.push(page);
        await watchMedia(page);
        await enterRoom(page, { url: config.livekit_url ?? "", token: join_token, ...entry });
        return page;
      },
      answer: async () =>
        (await callerAs(server, marina)<{ call: Call }>(`POST /v1/calls/${id}/answer`)).call.join_token,
    });
    await Promise.all(pages.map((page) => page.close()));
  },
});

/**
 * Reads the log afresh on each poll, so an expectation may be stated before the event has
 * happened.
 */
const logOf = (page: Page) => expect.poll(() => page.evaluate(() => bareRoomLog), { timeout: 40_000 });

// The messenger sends this codec only where the media policy is not enforced.
test("two pages see each other in H.264", async ({ call }) => {
  // Array elements are evaluated in order, so pavel is in the room before marina's answer is sent.
  const pages = [await call.enter({ codec: "h264" }), await call.enter({ token: await call.answer(), codec: "h264" })];
  await Promise.all(pages.map((page) => expectMedia(page, SEES_AND_HEARS)));
});

test("a page gets what it subscribes to, in the size that it shows", async ({ call }) => {
  const sender = await call.enter({ codec: "vp8" });
  // This page neither publishes nor subscribes by itself, so whatever it plays comes from
  // subscribe() below.
  const viewer = await call.enter({ token: await call.answer(), autoSubscribe: false, publishes: false });
  const subscribe = (isWanted: boolean) =>
    viewer.evaluate((wanted) => {
      for (const { trackPublications } of bareRoom.remoteParticipants.values()) {
        for (const publication of trackPublications.values()) publication.setSubscribed(wanted);
      }
    }, isWanted);
  const height = () => viewer.locator("video").evaluate((video: HTMLVideoElement) => video.videoHeight);

  // The sender must be heard in the room first. Otherwise the silence at the viewer could mean
  // that nothing was sent yet, not that nothing was subscribed to.
  await logOf(sender).toContain(`${pavel.name} speaks`);
  await expectMedia(viewer, { sound: false, pictures: 0 });
  await subscribe(true);
  await expectMedia(viewer, SEES_AND_HEARS);
  // videoHeight is the size of the received picture, not of the element. While the element is
  // small, at most 180 lines arrive; styled to 640 by 360, it must draw a larger version.
  await expect.poll(height).toBeLessThanOrEqual(180);
  await viewer.addStyleTag({ content: "video { width: 640px; height: 360px }" });
  await expect.poll(height, { timeout: 40_000 }).toBeGreaterThan(180);
  await subscribe(false);
  await expectMedia(viewer, { sound: false, pictures: 0 });
});

test("screens and data reach those they are meant for, and who has left is put out", async ({ call }) => {
  const sender = await call.enter({ publishes: false });
  const addressee = await call.enter({ token: await call.answer(), publishes: false });
  const { join_token } = await call.asPavel<{ join_token: string }>(`POST /v1/calls/${call.id}/mini-subscription`);
  const compact = await call.enter({ token: join_token, publishes: false });

  // The second start shows that sharing can be resumed after a stop. It also leaves two captures
  // behind, the first ended and the second live, which is what the check after the loop expects.
  for (const isShared of [true, false, true]) {
    await sender.evaluate(async (shared) => {
      const capture = { resolution: LivekitClient.VideoPresets.h360.resolution };
      await bareRoom.localParticipant.setScreenShareEnabled(shared, capture, { simulcast: false });
    }, isShared);
    await expectMedia(addressee, { pictures: Number(isShared) });
  }
  expect((await capturedTracks(sender)).map(({ state }) => state)).toEqual(["ended", "live"]);

  await sender.evaluate(
    async (identity) => {
      // Bound because a method taken off its object would lose "this".
      const send = bareRoom.localParticipant.publishData.bind(bareRoom.localParticipant);
      await send(new Uint8Array(14_000), { reliable: true, topic: "private", destinationIdentities: [identity] });
      // Without destination identities the message goes to everyone. Being sent last, it also
      // serves as a marker: when it reaches the compact page alone, the private one sent before it
      // was withheld, not late.
      await send(new Uint8Array(1), { reliable: true, topic: "public" });
    },
    await addressee.evaluate(() => bareRoom.localParticipant.identity),
  );
  await logOf(addressee).toEqual([`private from ${pavel.name}`, `public from ${pavel.name}`]);
  await logOf(compact).toEqual([`public from ${pavel.name}`]);
  // The token from mini-subscription lets its page receive but not publish, so turning the camera
  // on is refused.
  await expect(compact.evaluate(() => bareRoom.localParticipant.setCameraEnabled(true))).rejects.toThrow(/permissions/);

  // One leave request from pavel puts out all three pages, the one on marina's token included.
  await call.asPavel(`POST /v1/calls/${call.id}/leave`);
  for (const page of [sender, addressee, compact]) await logOf(page).toContain("disconnected: PARTICIPANT_REMOVED");
});

describe.skipIf(usesExternalMedia)("with a colleague who has no page", () => {
  test("she shows what her record says, and returns the caller's voice", async ({ call, server }) => {
    await server.calls.answer(marina.id);
    const page = await call.enter();
    await expectMedia(page, SEES_AND_HEARS);
    await logOf(page).toContain(`${marina.name} speaks`);
    await server.calls.shareScreen(marina.id, true);
    // Her camera and her screen make two pictures. With the camera off the screen remains, which
    // gives 1, and unmuting her microphone later brings back the sound and leaves that 1
    // unchanged.
    await expectMedia(page, { pictures: 2 });
    await server.calls.setMedia(marina.id, { microphoneMuted: true, videoEnabled: false });
    await expectMedia(page, { sound: false, pictures: 1 });
    await server.calls.setMedia(marina.id, { microphoneMuted: false });
    await expectMedia(page, SEES_AND_HEARS);
  });

  test("the call comes back after every kind of cut", { timeout: 180_000 }, async ({ call, server }) => {
    await server.calls.answer(marina.id);
    const page = await call.enter();
    const cuts = [
      () => server.media.cutSocket(pavel.id),
      () => server.media.cutMedia(pavel.id),
      async () => {
        // The network returns only after a request of the page has failed, so the page has felt
        // the loss.
        await server.media.goOffline();
        await page.waitForEvent("requestfailed");
        server.media.goOnline();
      },
    ];
    for (const cut of cuts) {
      await expectMedia(page, SEES_AND_HEARS);
      // Emptied before each cut, or "reconnected" from the previous round would satisfy the wait
      // at once. The void keeps the removed entries from being sent back.
      await page.evaluate(() => void bareRoomLog.splice(0));
      await cut();
      await logOf(page).toContain("reconnected");
    }
    await expectMedia(page, SEES_AND_HEARS);
  });

  test("a page feels each of the server's controls", async ({ call, server }) => {
    // Returns the function that ends the refusal, which must be called before the next page can
    // enter.
    const admit = server.media.refuseJoins(401);
    await expect(call.enter()).rejects.toThrow(/Unauthorized/);
    admit();
    const page = await call.enter();
    // Sorted, because the order in which tracks were published does not matter here.
    const sources = async () => (await server.media.members(pavel.id))[0]?.tracks.map(({ source }) => source).sort();
    await expect.poll(sources).toEqual(["camera", "microphone"]);

    await server.media.dropPackets(pavel.id, 0.5);
    const reception = () =>
      page.evaluate(async () => {
        const microphone = bareRoom.localParticipant.getTrackPublication(LivekitClient.Track.Source.Microphone);
        const rows = [...((await microphone?.track?.getRTCStatsReport())?.values() ?? [])];
        // This row holds what the far end reports about pavel's outgoing sound. fractionLost runs
        // from 0 to 1, so a limit of 0.25 leaves room for swings around the 0.5 that is dropped.
        // Until the row exists the comparisons give false and the poll goes on.
        const report = rows.find(({ type }) => type === "remote-inbound-rtp");
        return {
          losesMuch: report?.fractionLost > 0.25 && report?.packetsLost > 0,
          isTimed: report?.roundTripTime > 0,
        };
      });
    await expect.poll(reception, { timeout: 40_000 }).toEqual({ losesMuch: true, isTimed: true });

    await server.media.setRecording(pavel.id, true);
    await page.waitForFunction(() => bareRoom.isRecording);
    await server.media.mute(pavel.id, "microphone");
    await expect.poll(() => liveCaptures(page)).toEqual(["camera"]);
    await server.media.unpublish(pavel.id, "camera");
    await expect.poll(() => liveCaptures(page)).toEqual([]);
    await server.media.setPermissions(pavel.id, { canPublish: false });
    await page.waitForFunction(() => bareRoom.localParticipant.permissions?.canPublish === false);
    // An empty list, unlike undefined, shows that he is still a member and merely has no tracks.
    expect(await sources()).toEqual([]);

    // Enters on the same token as the first page and so under the same identity. The older page is
    // put out, and the kick that follows reaches the twin.
    const twin = await call.enter({ publishes: false });
    await logOf(page).toContain("disconnected: DUPLICATE_IDENTITY");
    await server.media.kick(pavel.id);
    await logOf(twin).toContain("disconnected: PARTICIPANT_REMOVED");
  });
});
