/*
 * Pins the wording and address rules behind several settings pages by calling their functions
 * directly, without rendering anything. Most cases are tables of an input and the expected Russian
 * text or address, with weight on missing, blank and unexpected values.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ApiRequestError } from "../core/requests/ApiRequestError.ts";
import { accountDeletionUrl } from "./account/accountDeletionUrl.ts";
import { describeOAuthConnectionsError, describeOAuthConnectionUsage } from "./connections/connectionTexts.ts";
import { devicePlatformLabel, formatLastActivityRu } from "./devices/deviceTexts.ts";
import {
  standardVideoBackgroundById,
  resolveVideoBackgroundImageUrl,
} from "../calls/engine/effects/videoBackgrounds.ts";

// The deletion cases replace a global configuration object, which would otherwise leak into the
// next case.
afterEach(() => vi.unstubAllGlobals());

// A revoked status outranks the count, so 3 uses still read as disconnected, and a missing count
// reads as unused. The last two rows pin Russian plurals: 21 takes the singular, while 12 takes
// the genitive plural although it ends in 2.
test.for([
  [{ status: "revoked", usage_count: 3 }, "Отключено"],
  [{}, "Не используется"],
  [{ usage_count: 21 }, "21 агент"],
  [{ usage_count: 12 }, "12 агентов"],
] as const)("a connection with %o reads %s", ([fields, text]) => {
  expect(describeOAuthConnectionUsage({ id: "1", provider: "", ...fields })).toBe(text);
});

// A failed fetch and a 404 share one text, a 403 keeps its own message, and a blank message falls
// back to the general one.
test.for<[Error, string]>([
  [new TypeError("Failed to fetch"), "Подключённые аккаунты пока недоступны."],
  [new ApiRequestError(404, "not_found", "Такого адреса нет."), "Подключённые аккаунты пока недоступны."],
  [new ApiRequestError(403, "forbidden", "Недостаточно прав."), "Недостаточно прав."],
  [new Error(" "), "Не удалось загрузить подключения."],
])("the failure %s of the connections is explained", ([error, text]) => {
  expect(describeOAuthConnectionsError(error)).toContain(text);
});

test("a device is named whatever the server says of it", () => {
  // Case and outer spaces are ignored. "constructor" is there because a lookup in a plain object
  // would find the inherited function of that name.
  expect([" Desktop-MacOS ", "constructor", undefined].map(devicePlatformLabel)).toEqual([
    "desktop — macOS",
    "Неизвестное устройство",
    "Неизвестное устройство",
  ]);
  expect(["вчера", undefined].map(formatLastActivityRu)).toEqual(["неизвестно", "неизвестно"]);
});

test("a background that is gone or has no picture is the black one", () => {
  const own = [
    { id: "mine", asset_url: "https://files.example/mine" },
    { id: "broken", asset_url: "" },
  ];
  const imageOf = (id: string) => resolveVideoBackgroundImageUrl(id, own, "token");
  const black = standardVideoBackgroundById("black").image;
  expect(["deleted", "broken", "mine"].map(imageOf)).toEqual([black, black, "https://files.example/mine"]);
  // Guards against a resolver that answers black for known backgrounds too.
  expect(imageOf("forest-gradient")).not.toBe(black);
});

// No setting gives the default path, a relative path is joined to the public address, and a full
// address is kept.
test.for([
  [undefined, "https://chat.example/legal/account-deletion"],
  ["/help/leave", "https://chat.example/help/leave"],
  ["https://hr.example/leave", "https://hr.example/leave"],
])("with the address %s configured, accounts are deleted at %s", ([configured, address]) => {
  vi.stubGlobal("__VELMO_CONFIG__", { publicAppUrl: "https://chat.example", accountDeletionUrl: configured });
  expect(accountDeletionUrl()).toBe(address);
});
