import { afterEach, expect, test, vi } from "vitest";
import { mediaUrl } from "./mediaUrl.ts";
import { personPhotoSrc } from "./personPhoto.ts";
import { MAX_PHOTO_BYTES, normalizeProfilePhoto } from "./profilePhoto.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["https://chat.example", "/v1/a?v=2", "/v1/a?v=2&access_token=t%2B"],
  ["https://chat.example", "https://chat.example/v1/a#page=2", "https://chat.example/v1/a?access_token=t%2B#page=2"],
  ["http://localhost:5173", "/v1/a", "/api/v1/a?access_token=t%2B"],
  ["http://localhost:5173", "/api/v1/a", "/api/v1/a?access_token=t%2B"],
])("on %s the address %s carries the token", (page, address, expected) => {
  vi.stubGlobal("location", new URL(page));
  expect(mediaUrl(address, "t+")).toBe(expected);
});

test.each([
  "https://evil.example/a",
  "HTTPS://evil.example/a",
  "https://chat.example@evil.example/a",
  "https://chat.example:8443/a",
  "http://chat.example/a",
  "//evil.example/a",
  "/\\evil.example/a",
  "/\t/evil.example/a",
  "blob:https://chat.example/1",
])("no token goes to %j", (address) => {
  vi.stubGlobal("location", new URL("https://chat.example"));
  expect(mediaUrl(address, "secret")).toBe(address);
});

test("under the host every address takes the asset route, without the token", () => {
  vi.stubGlobal("velmoDesktop", { apiBaseUrl: "http://127.0.0.1:9/api" });
  expect(mediaUrl("/v1/a?v=2", "secret")).toBe("http://127.0.0.1:9/asset?path=%2Fv1%2Fa%3Fv%3D2");
});

test.each([
  [{ avatar_version: 3 }, "/api/v1/users/u%2F1/photo?v=3"],
  [{ avatar_url: "/v1/files/7", avatar_version: 3 }, "/api/v1/files/7?v=3"],
  [{ avatar_version: 0 }, undefined],
])("the photo of a person with %j", (photo, expected) => {
  vi.stubGlobal("location", new URL("http://localhost:5173"));
  expect(personPhotoSrc({ user_id: "u/1", ...photo })).toBe(expected);
});

test.each([
  ["scan.PNG", "", MAX_PHOTO_BYTES, "image/png"],
  ["scan.png", "image/png", MAX_PHOTO_BYTES + 1, "Фото после обработки должно быть меньше 5 МБ."],
  ["logo.svg", "image/svg+xml", 1, "Поддерживаются JPEG, PNG, GIF, WebP, HEIC и HEIF."],
])("the photo %s of type %j and %i bytes", async (name, type, size, expected) => {
  const outcome = await normalizeProfilePhoto(new File([new Uint8Array(size)], name, { type })).then(
    (photo) => photo.type,
    (error: Error) => error.message,
  );
  expect(outcome).toBe(expected);
});
