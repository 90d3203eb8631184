/*
 * Serves the route that corrects a text or turns notes into a post. A request is checked, held
 * back for a moment, possibly refused as a model failure, and then handed to rewriteText with the
 * count of repeats. That count comes from a map in memory with one entry per user.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { canSend, requireRight, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { createFailsOnce } from "./failsOnce.ts";
import { rewriteText } from "./rewriteText.ts";

const MAX_TEXT = 4000;
const THINKING_MS = 600;

export function textCorrection(messenger: Messenger): void {
  const { organisation, settings } = messenger;
  const failsOnce = createFailsOnce();
  /** By user. Who orders the same again wants another variant. */
  const lastOrders = new Map<string, { key: string; repeats: number }>();

  messenger.route("POST /v1/text/correct", async ({ user, body }) => {
    const text = body.text("text");
    const instructions = body.text("instructions");
    const isPost = body.text("mode") === "post";
    // Array.from counts code points, so a plain emoji is one character and not two.
    if (!text.trim() || Array.from(text).length > MAX_TEXT) {
      throw new Refusal(400, "invalid_text", `Введите текст не длиннее ${MAX_TEXT} символов.`);
    }
    if (isPost) requireRight(canSend(seatIn(organisation, body.text("conversation_id"), user.id)));

    await sleep(THINKING_MS * settings.answerPace, undefined, { ref: false });
    if (failsOnce(user.id, `${text} ${instructions}`)) {
      throw new Refusal(502, "provider_unavailable", "Не удалось связаться с моделью. Попробуйте ещё раз.");
    }
    const order = { tone: body.text("tone"), language: body.text("target_language"), shorten: body.flag("shorten") };
    const key = JSON.stringify([text, order, instructions, isPost]);
    const last = lastOrders.get(user.id);
    // Only repeats in a row count: orders A, A, B, A give 0, 1, 0, 0. No await stands between
    // reading and storing, so two requests at once cannot take the same number.
    const repeats = last?.key === key ? last.repeats + 1 : 0;
    lastOrders.set(user.id, { key, repeats });
    return { corrected_text: rewriteText(text, { ...order, instructions, isPost }, repeats) };
  });
}
