/*
 * Drives the video background routes of a test server as two users, an owner and a stranger, to
 * check the limit, the privacy of the files and what a deletion leaves behind.
 */
import { expect, test } from "vitest";
import type { OwnProfile } from "../../../../client/records/session.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { callerAs, testServer } from "../../testClient.ts";

test("a user keeps five video backgrounds, which nobody else can read or delete", async () => {
  const server = await testServer();
  const [pavel, marina] = [callerAs(server, PEOPLE.pavel), callerAs(server, PEOPLE.marina)];
  const form = new FormData();
  form.set("background", new File(["picture"], "room.png", { type: "image/png" }));
  const upload = () => pavel<OwnProfile>("POST /v1/profile/me/video-backgrounds", form);

  const [first] = (await upload()).video_backgrounds ?? [];
  // One is stored already, so four of these five fit. The replies are sorted because which upload
  // loses is not part of the promise.
  const more = await Promise.all(Array.from({ length: 5 }, upload));
  expect(more.map(({ http }) => http).sort()).toEqual([200, 200, 200, 200, 409]);
  expect((await marina(`GET ${first?.asset_url}`)).http).toBe(404);
  expect((await marina(`DELETE ${first?.asset_url}`)).http).toBe(404);

  // The background is selected first, so that deleting it has a selection to reset.
  await pavel("PUT /v1/profile/me", { video_effect: { selected_background_id: first?.id } });
  const after = await pavel<OwnProfile>(`DELETE ${first?.asset_url}`);
  expect(after.video_backgrounds).toHaveLength(4);
  expect(after.video_effect?.selected_background_id).toBe("black");
});
