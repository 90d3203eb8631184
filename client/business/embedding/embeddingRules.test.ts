import { expect, test } from "vitest";
import { isExactEmbedOrigin } from "./embeddingRules.ts";

test.each([
  [" https://Portal.example.ru/ ", true],
  ["https://portal.example.ru:8443", true],
  ["http://localhost:5173", true],
  ["http://127.0.0.1", true],
  ["http://portal.example.ru", false],
  ["https://portal.example.ru/chat", false],
  ["https://portal.example.ru/?", false],
  ["https://portal.example.ru#", false],
  ["https://me:secret@portal.example.ru", false],
  ["portal.example.ru", false],
  ["javascript:alert(1)", false],
])("%s may embed the space: %s", (text, isExact) => expect(isExactEmbedOrigin(text)).toBe(isExact));
