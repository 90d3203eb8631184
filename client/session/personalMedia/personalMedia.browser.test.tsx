import { openDB } from "idb";
import { expect, test } from "vitest";
import type { WorkspaceBackground } from "../../records/session.ts";
import { MediaCache } from "./MediaCache.ts";
import { decodeBackgroundImage, WORKSPACE_BACKGROUND } from "./workspaceBackground.ts";

function background(revision: number): WorkspaceBackground {
  const id = crypto.randomUUID();
  const asset_url = `/v1/profile/me/workspace-background/assets/${id}`;
  return { revision, image: { id, content_type: "image/png", asset_url } };
}

test("the cache keeps the newest setting of each account, and no file but that one's", async () => {
  const kind = { ...WORKSPACE_BACKGROUND, database: crypto.randomUUID() };
  const [anna, boris] = [new MediaCache(kind, "anna"), new MediaCache(kind, "boris")];
  const always = () => true;
  await boris.save(background(1), new Blob(["his"]), always);
  await anna.save(background(2), new Blob(["replaced"]), always);
  await anna.save(background(3), new Blob(["hers"]), always);
  await anna.save(background(2), new Blob(["from a window that is behind"]), always);
  await anna.save(background(4), new Blob(["after the sign-out"]), () => false);

  const database = await openDB(kind.database);
  expect(await (await anna.read())?.blob?.text()).toBe("hers");
  expect(await database.count(kind.fileStore)).toBe(2);
  await anna.clear();
  expect(await anna.read()).toBeUndefined();
  expect(await database.count(kind.fileStore)).toBe(1);
  expect(await (await boris.read())?.blob?.text()).toBe("his");
  database.close();
});

test.for([
  ['<svg xmlns="http://www.w3.org/2000/svg" width="8000" height="4001"/>', "не больше 32 мегапикселей"],
  ["no picture", "Не удалось открыть изображение фона."],
] as const)("a background is refused: %s", async ([content, reason]) => {
  const picture = new Blob([content], { type: "image/svg+xml" });
  await expect(decodeBackgroundImage(picture, new AbortController().signal)).rejects.toThrow(reason);
});
