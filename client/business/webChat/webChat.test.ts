import { describe, expect, test } from "vitest";
import { readChannelLinks, type ChannelLink } from "./channelLinkRules.ts";
import { allowedOriginsSummary, validateAllowedOrigins } from "./originRules.ts";
import { buildWebchatBridgeConfig, NEW_WEB_CHAT, readWebChatConfig, type WebChatForm } from "./webChatConfigRules.ts";

const build = (change: Partial<WebChatForm>) => buildWebchatBridgeConfig({ ...NEW_WEB_CHAT, ...change });

function link(url: string, kind: ChannelLink["kind"] = "custom", label = "Канал"): ChannelLink {
  return { label, kind, url };
}

test("a saved web chat opens as it was saved, an empty context list included", () => {
  const config = build({
    uploadsEnabled: false,
    allowedOrigins: "https://Example.ru/,*",
    uploadMaxMb: "7.9",
    uploadMimes: "Image/PNG, image/png\nimage/*",
    displayTitle: "я".repeat(100),
    identityMaxAge: "0",
    contextFields: " ",
    channelLinks: [link("https://t.me/north_bank", "telegram")],
  });
  expect(config).toMatchObject({
    uploads_enabled: "false",
    allowed_origins: "https://example.ru,*",
    upload_max_mb: "7",
    upload_allowed_mimes: "image/png,image/*",
    display_title: "я".repeat(80),
    identity_max_age_seconds: "0",
    context_metadata_allowlist: "",
  });
  expect(config).not.toHaveProperty("identity_audience");
  expect(buildWebchatBridgeConfig(readWebChatConfig(config))).toEqual(config);
});

test.each<[Partial<WebChatForm>, string]>([
  [{ allowedOrigins: "" }, "Укажите origin сайта"],
  [{ allowedOrigins: "https://example.ru/chat" }, "Некорректный origin: https://example.ru/chat"],
  [{ uploadsEnabled: false, uploadMaxMb: "" }, "от 1 до 10 МБ"],
  [{ uploadMaxMb: "11" }, "от 1 до 10 МБ"],
  [{ uploadMimes: "text/HTML" }, "MIME-тип text/HTML запрещен"],
  [{ uploadMimes: "картинки" }, "Некорректный MIME-тип: картинки"],
  [{ avatarUrl: "javascript:alert(1)" }, "http или https"],
  [{ identityMaxAge: "86401" }, "от 0 до 86400"],
  [{ channelLinks: [link("https://example.ru", "telegram")] }, "Для Telegram"],
  [{ channelLinks: [link("javascript:alert(1)")] }, "http(s), mailto: или tel:"],
  [{ channelLinks: [link("https://example.ru", "custom", " ")] }, "Укажите название"],
  [{ channelLinks: Array.from({ length: 9 }, () => link("https://example.ru")) }, "не больше 8"],
  [{ channelLinks: "просто текст" }, "название | тип | ссылка"],
])("%o is refused", (change, complaint) => expect(() => build(change)).toThrow(complaint));

describe("allowed origins", () => {
  test.each([
    ["https://a.ru:443, http://b.ru:8080/", ["https://a.ru", "http://b.ru:8080"]],
    ["https://user:secret@a.ru", []],
    ["https://a.ru?x", []],
    ["ftp://a.ru", []],
    [
      Array.from({ length: 25 }, (_, index) => `https://s${index}.ru`).join("\n"),
      expect.objectContaining({ length: 24 }),
    ],
  ])("%s", (text, origins) => expect(validateAllowedOrigins(text).origins).toEqual(origins));

  test("a wildcard warns, and says that it makes the others pointless", () => {
    const { messages, isAcceptable } = validateAllowedOrigins("*,https://a.ru");
    expect([isAcceptable, messages.length]).toEqual([true, 2]);
  });

  test("a row names two of them", () => {
    expect(["*,https://a.ru", "", "a,b", "a,b,c,d"].map(allowedOriginsSummary)).toEqual([
      "любой origin",
      "не заданы",
      "a, b",
      "a, b +2",
    ]);
  });
});

test("stored links are read from a list or from lines; what is neither stays a text", () => {
  const stored = JSON.stringify([{ label: "Наш канал", kind: "Telegram", url: "https://t.me/a" }, null]);
  expect(readChannelLinks(stored)).toEqual([link("https://t.me/a", "telegram", "Наш канал"), link("", "custom", "")]);
  expect(readChannelLinks("Сайт | https://example.ru")).toEqual([link("https://example.ru", "custom", "Сайт")]);
  expect(readChannelLinks("просто текст")).toBe("просто текст");
});
