import { useEffect, useLayoutEffect, useMemo } from "react";
import { isRecord } from "../../../shared/untrusted.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { readStoredJson, writeStored } from "../storage/webStorage.ts";

export const MESSAGE_TEXT_SIZES = [14, 15, 16, 18, 20] as const;
export type MessageTextSize = (typeof MESSAGE_TEXT_SIZES)[number];
export const DEFAULT_MESSAGE_TEXT_SIZE: MessageTextSize = 15;

/** As it is stored for each user. */
interface TypographySetting {
  messageTextSize: MessageTextSize;
}

/** Window events around a change of size. A thread needs none of them: it watches its own layout. */
export const TYPOGRAPHY_WILL_CHANGE = "velmo:typography-will-change";
export const TYPOGRAPHY_DID_CHANGE = "velmo:typography-did-change";

const SIZE_VARIABLE = "--message-text-size";

/** A choice made since the page opened. It holds even when the storage refused it. */
const textSizeChoice = defineSlice("textSizeChoice", "account", () => ({
  choice: null as { userId: string; size: MessageTextSize; persistenceFailed: boolean } | null,
}));

export function useMessageTextSize(userId: string) {
  const app = useApp();
  const choice = useSlice(textSizeChoice, (state) => (state.choice?.userId === userId ? state.choice : null));
  const size = useMemo(() => choice?.size ?? readMessageTextSize(userId), [choice, userId]);

  function changeSize(wish: number) {
    const size = knownSize(wish);
    const setting: TypographySetting = { messageTextSize: size };
    const persistenceFailed = userId !== "" && !writeStored(storageKey(userId), JSON.stringify(setting));
    app.slice(textSizeChoice).set({ choice: { userId, size, persistenceFailed } });
  }

  return { size, changeSize, persistenceFailed: choice?.persistenceFailed ?? false };
}

/** Keeps the page at the user's size, also when another window changes it. Mounted once, by the root. */
export function useAppliedMessageTextSize(userId: string): void {
  const app = useApp();
  const { size } = useMessageTextSize(userId);
  useLayoutEffect(() => applyMessageTextSize(size), [size]);
  useLayoutEffect(() => () => applyMessageTextSize(DEFAULT_MESSAGE_TEXT_SIZE), []);

  useEffect(() => {
    if (!userId) return;
    function follow({ key }: StorageEvent) {
      if (key !== null && key !== storageKey(userId)) return;
      app
        .slice(textSizeChoice)
        .set({ choice: { userId, size: readMessageTextSize(userId), persistenceFailed: false } });
    }
    addEventListener("storage", follow);
    return () => removeEventListener("storage", follow);
  }, [app, userId]);
}

function readMessageTextSize(userId: string): MessageTextSize {
  const setting = userId ? readStoredJson(storageKey(userId)) : null;
  return knownSize(isRecord(setting) && setting.messageTextSize);
}

function applyMessageTextSize(size: MessageTextSize): void {
  const { style } = document.documentElement;
  const value = `${size / 16}rem`;
  if (style.getPropertyValue(SIZE_VARIABLE) === value) return;
  dispatchEvent(new Event(TYPOGRAPHY_WILL_CHANGE));
  style.setProperty(SIZE_VARIABLE, value);
  dispatchEvent(new Event(TYPOGRAPHY_DID_CHANGE));
}

function knownSize(value: unknown): MessageTextSize {
  return MESSAGE_TEXT_SIZES.find((size) => size === value) ?? DEFAULT_MESSAGE_TEXT_SIZE;
}

function storageKey(userId: string): string {
  return `velmo.ui.typography.v1:${userId}`;
}
