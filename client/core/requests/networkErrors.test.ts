import { expect, test } from "vitest";
import { ApiRequestError } from "./ApiRequestError.ts";
import { describeFailure, isNetworkErrorMessage } from "./networkErrors.ts";
import { parseRetryAfter } from "./retryAfter.ts";

test.each([
  [" Failed to fetch ", true],
  ["Request to /v1/x timed out", true],
  ["Request failed with status 504", true],
  ["connect ECONNREFUSED 127.0.0.1:443", true],
  ["net::ERR_CONNECTION_RESET", true],
  ["API /v1/x returned HTML instead of JSON: 502 Ошибка шлюза", true],
  ["API /v1/x returned HTML instead of JSON: Вход в сеть", false],
  ["Request failed with status 500", false],
  ["network error in the office", false],
  ["net::ERR_CONNECTION_RESETTING", false],
  ["", false],
])("%j is a network failure: %s", (message, expected) => {
  expect(isNetworkErrorMessage(message)).toBe(expected);
});

test.each([
  [new Error("Чат закрыт."), "Чат закрыт."],
  [new TypeError("Failed to fetch"), "Нет связи с сервером. Проверьте соединение и попробуйте снова."],
  [new Error("LLM-токены закончились."), "LLM-токены закончились."],
  [new ApiRequestError(500, "request_failed", "Request failed with status 500"), "Не вышло. Попробуйте позже."],
  [new ApiRequestError(403, "forbidden", "forbidden"), "Не вышло. Если вам нужен доступ, обратитесь к администратору."],
  [new Error("API /v1/x returned HTML instead of JSON: Вход в сеть"), "Не вышло. Попробуйте ещё раз."],
  [new SyntaxError('Unexpected token in "Привет"'), "Не вышло. Попробуйте ещё раз."],
  [undefined, "Не вышло."],
])("users never read a line for logs: %s", (error, shown) => {
  expect(describeFailure(error, "Не вышло.")).toBe(shown);
});

test.each(["Не вышло. Начните заново.", "Проверьте номер."])("%j needs no second next step", (fallback) => {
  expect(describeFailure(new Error("boom"), fallback)).toBe(fallback);
});

test.each([
  [" 120 ", 120],
  ["Thu, 01 Jan 1970 00:01:31 GMT", 91],
  ["Wed, 31 Dec 1969 00:00:00 GMT", 0],
  ["1.5", undefined],
  ["-3", undefined],
  ["soon", undefined],
])("Retry-After %j is %s seconds", (header, seconds) => {
  expect(parseRetryAfter(header, 800)).toBe(seconds);
});
