/*
 * Puts real calls through trouble and checks the diagnostics batches that the page posts to the
 * server. The evidence is the server's own request log: batches() picks logged bodies by response
 * status, so 200 means taken, 503 refused by the injected fault and 400 rejected. The first test
 * harms a live call and reads the resulting events. The other two share callDuringOutage, which
 * ends a call while reports are being refused, and then follow what the page has kept in
 * localStorage.
 */
import type { Page } from "playwright";
import { describe, expect } from "vitest";
import type { DiagnosticsBatch } from "../../client/calls/engine/diagnostics/diagnosticsRecords.ts";
import type { MessengerControls } from "../../platform/messenger/controls.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { expectMedia, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { chatRow, signOut } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";

const { pavel, marina } = PEOPLE;
const REPORT = "POST /v1/call-diagnostics";
const PATIENT = { timeout: 60_000 };

/**
 * The call starts after pavel's single socket is counted, so the ring finds a page that is already
 * connected.
 */
async function answerMarina(page: Page, server: MessengerControls, kind: "audio" | "video") {
  await chatRow(page, marina.name).waitFor();
  await expect.poll(() => server.sockets.count(pavel.id)).toBe(1);
  await server.calls.start(marina.id, pavel.id, kind);
  await page.getByRole("button", { name: "Принять", exact: true }).click();
}

/**
 * Returns with the fault still in force, and the caller decides whether to lift it. Waiting for a
 * batch answered 503 before marina leaves makes sure that at least one report was really refused.
 */
async function callDuringOutage(page: Page, server: MessengerControls) {
  const outage = server.faults.refuse(REPORT, { status: 503 });
  await answerMarina(page, server, "audio");
  await expect.poll(() => batches(server, 503)).not.toEqual([]);
  await server.calls.leave(marina.id);
  await page.locator(".activeRoomSurface").waitFor({ state: "hidden" });
  return outage;
}

/**
 * Tests whether the key exists, not what it holds, so even an empty list stored under it would
 * count as a leftover.
 */
function hasLeftovers(page: Page): Promise<boolean> {
  return page.evaluate(() => "velmo.call-diagnostic-outbox.pending" in localStorage);
}

function batches(server: MessengerControls, status = 200): DiagnosticsBatch[] {
  const answered = server.requests(REPORT).filter((request) => request.status === status);
  return answered.map(({ body }) => body as unknown as DiagnosticsBatch);
}

describe.skipIf(usesExternalMedia)("a call that is measured", () => {
  test(
    "gives up its video while packets are lost, and brings it back",
    { timeout: 150_000 },
    async ({ openPerson, server }) => {
      const { page } = await openPerson(pavel);
      const events = () => batches(server).flatMap((batch) => batch.events);
      // Gives undefined, not false, when pavel is no member of the room. The later wait for false
      // therefore also proves that he stayed in the call while his camera went off.
      const isCameraOnAir = async () =>
        (await server.media.members(pavel.id))[0]?.tracks.some(({ source, muted }) => source === "camera" && !muted);
      await watchMedia(page);
      await answerMarina(page, server, "video");
      await expectMedia(page, { sound: true, pictures: 1 });
      await expect.poll(isCameraOnAir).toBe(true);

      await server.media.dropPackets(pavel.id, 0.4);
      await expect.poll(isCameraOnAir, PATIENT).toBe(false);
      await page.getByText("Слабая сеть").waitFor();
      await expectMedia(page, { sound: true, pictures: 0 });
      await server.media.dropPackets(pavel.id, 0);
      await expect.poll(isCameraOnAir, PATIENT).toBe(true);

      await server.media.cutSocket(pavel.id);
      await expect
        .poll(() => events().map(({ event_type }) => event_type), PATIENT)
        .toEqual(expect.arrayContaining(["websocket_closed", "reconnected"]));
      // Events without a stage drop out through the empty array. The count is taken after the
      // reconnect, so stages reported a second time by it would push the total above 6.
      expect(events().flatMap(({ startup_stage }) => startup_stage ?? [])).toHaveLength(6);
      // A missing loss_percent counts as 0 and is filtered out. The set folds repeated directions
      // together, so many lossy samples still compare as one "send" and one "receive".
      const lossy = events().filter(({ media, loss_percent = 0 }) => media === "audio" && loss_percent > 5);
      expect(new Set(lossy.map(({ direction }) => direction))).toEqual(new Set(["send", "receive"]));
      expect(batches(server, 400)).toEqual([]);
      // Reports must carry no Cyrillic text, URL, loopback address or user id. Searching the
      // serialized batches covers nested fields too, and the flag "i" catches capitals.
      expect(JSON.stringify(batches(server))).not.toMatch(
        new RegExp(`[а-я]|://|127\\.0|${pavel.id}|${marina.id}`, "i"),
      );
    },
  );

  test("tells after a restart what the server could not take before", async ({ openPerson, server }) => {
    const { page } = await openPerson(pavel);
    const outage = await callDuringOutage(page, server);
    const address = page.url();
    // The page is unloaded before the outage is lifted. In the other order the running page could
    // deliver the batch itself, and the restart would prove nothing.
    await page.goto("about:blank");
    outage.remove();
    await page.goto(address);
    await expect.poll(() => batches(server)[0]).toEqual({ ...batches(server, 503)[0], replayed: true });
    await expect.poll(() => hasLeftovers(page)).toBe(false);
  });

  test("leaves nothing on the computer after a sign-out", async ({ openPerson, server }) => {
    const { page } = await openPerson(pavel);
    await callDuringOutage(page, server);
    // Shows that there is something to clear. The outage is never lifted here, so the key cannot
    // vanish because the batch was delivered.
    expect(await hasLeftovers(page)).toBe(true);
    await signOut(page);
    await expect.poll(() => hasLeftovers(page)).toBe(false);
  });
});
