import { beforeEach, expect, test, vi } from "vitest";
import { changeStoredText, StoredText } from "./StoredText.ts";

const KEY = "velmo.typed.pavel:memo:chat";

beforeEach(() => {
  vi.stubGlobal("localStorage", storage());
  vi.stubGlobal("sessionStorage", storage());
  return () => vi.unstubAllGlobals();
});

function storage() {
  const held = new Map<string, string>();
  return {
    getItem: (key: string) => held.get(key) ?? null,
    setItem: (key: string, text: string) => void held.set(key, text),
    removeItem: (key: string) => void held.delete(key),
  };
}

test("a tab whose own storage is full finds its latest text after a reload, not an earlier one", () => {
  const text = new StoredText(KEY);
  text.write('"Полови"');
  vi.spyOn(sessionStorage, "setItem").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  text.write('"Половина"');
  expect(new StoredText(KEY).json).toBe("Половина");
});

test("a text that was changed or taken away while nobody had it open does not come back", () => {
  new StoredText(KEY).write('"Половина"');
  changeStoredText(KEY, '"Половина!"');
  const reopened = new StoredText(KEY);
  expect(reopened.json).toBe("Половина!");
  reopened.write(null);
  expect(localStorage.getItem(KEY)).toBeNull();

  reopened.write('"Ещё"');
  changeStoredText(KEY, null);
  expect(new StoredText(KEY).json).toBeUndefined();
});
