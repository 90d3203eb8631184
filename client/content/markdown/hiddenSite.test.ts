import { expect, test } from "vitest";
import { hiddenSite } from "./hiddenSite.ts";

test.each([
  ["https://bank.ru/login", "https://evil.example/login", "evil.example"],
  ["Вход на online.bank.ru", "https://bank.ru.evil.example/", "bank.ru.evil.example"],
  ["https://bank.ru@evil.example/", "https://bank.ru@evil.example/", "evil.example"],
  ["https://bank.ru", "//evil.example/login", "evil.example"],
  ["https://bank.ru", "/\t//evil.example", "evil.example"],
  ["https://bank.ru%2Flogin@evil.example/", "https://bank.ru%2Flogin@evil.example/", "evil.example"],
  ["t\ufe0f.me/bank", "https://evil.example/", "evil.example"],
  ["www.bank.ru", "https://online.bank.ru/", ""],
  ["https://ба\u00adнк.рф/вход", "https://банк.рф/вход", ""],
  ["ivan@bank.ru", "mailto:ivan@bank.ru", ""],
  ["Смотри https://bank.ru, там всё", "https://bank.ru/", ""],
  ["Договор bank.ru.pdf", "https://disk.example/1", ""],
  ["Отчёт для bank.ru", "/files/1", ""],
])("the words %j of a link to %j hide the site %j", (words, href, site) => {
  expect(hiddenSite(words, href)).toBe(site && ` (${site})`);
});
