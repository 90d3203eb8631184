import { speak } from "../../look/status/speak.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";

const LONGEST_SPEECH = 300;
const FLOOD_MS = 1000;

const newest = defineResource("messageToSay", "account", () => ({ text: "" }));

/** For screen readers. Of messages that come in a flood they hear the last. */
export function sayMessage(app: AppRuntime, text: string): void {
  const waiting = app.resource(newest);
  const isFollowed = waiting.text !== "";
  waiting.text = text.slice(0, LONGEST_SPEECH);
  if (isFollowed) return;
  const signal = app.account?.signal;
  setTimeout(() => {
    if (!signal?.aborted) speak(waiting.text);
    waiting.text = "";
  }, FLOOD_MS);
}
