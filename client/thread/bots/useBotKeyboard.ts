import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { attachmentViewer } from "../../content/viewer/viewerState.ts";
import { composerState } from "../../conversations/drafts/composerState.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { readStored, writeStored } from "../../core/storage/webStorage.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { BotComposerMarkup, BotComposerState } from "../../records/botKeyboard.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import type { ComposerFacts } from "../composerArea/composerFacts.ts";
import { composerView, setBotPlaceholder } from "../composerArea/composerView.ts";

export interface BotKeyboardOptions {
  facts: ComposerFacts;
  state: BotComposerState;
  /** False while a newer state is on its way. The keys stay, so that the thread does not jump, but do nothing. */
  isCurrent: boolean;
  onSent(): void;
}

const botMemory = defineResource("botMemory", "account", () => ({
  /** Also kept here, since the storage may refuse them. */
  appliedForceIds: new Set<string>(),
  /** A key that is pressed again after a failure goes under the same request id. */
  attempt: null as { key: string; id: string } | null,
}));

/** The reply keyboard of the open chat, and what its bots ask of the composer. */
export function useBotKeyboard({ facts, state: { keyboard, force }, isCurrent, onSent }: BotKeyboardOptions) {
  const app = useApp();
  const scope = JSON.stringify([currentUserId(app), facts.conversationId]);
  const storageKey = `tg-keyboard:${scope}`;
  const keyboardId = keyboard?.message.id ?? "";
  const [choice, setChoice] = useState(() => readStored(storageKey));
  const [failedId, setFailedId] = useState("");
  const pickingId = useRef("");
  const replyId = useSlice(composerState, (draft) => draft.composerReplyTarget?.id);
  const isWriting = useIsWriting(facts);
  const isUndisturbed = useIsUndisturbed();
  const interactive = isWriting && isUndisturbed && isCurrent;

  const markup = keyboard?.markup;
  const rows = isWriting && !replyId && markup?.keyboard?.length ? markup.keyboard : undefined;
  const isSpent = Boolean(markup?.one_time_keyboard && keyboard?.answered);
  const hidden = choice === `${keyboardId}:hidden` || (choice !== `${keyboardId}:open` && isSpent);
  const asking = isWriting && replyId === force?.message.id ? force : undefined;
  usePlaceholder((asking ?? (rows && !hidden ? keyboard : undefined))?.markup.input_field_placeholder ?? "");
  useForceReply(`tg-force:${scope}`, force, interactive && !facts.hasContent && !replyId);

  function choose(mode: "open" | "hidden") {
    setChoice(`${keyboardId}:${mode}`);
    writeStored(storageKey, `${keyboardId}:${mode}`);
  }

  async function pick(text: string) {
    if (!keyboard || !isCurrent || pickingId.current === keyboardId) return;
    const memory = app.resource(botMemory);
    const key = JSON.stringify([keyboardId, text]);
    const attempt = memory.attempt?.key === key ? memory.attempt : { key, id: newClientRequestId() };
    memory.attempt = attempt;
    pickingId.current = keyboardId;
    setFailedId("");
    const sent = app.do.sending.sendMessage(facts.conversationId, {
      kind: "text",
      body: text,
      // In a group the bot hears only what answers it.
      replyTarget: facts.conversation?.type === "group" ? keyboard.message : null,
      clientRequestId: attempt.id,
      keptByCaller: true,
    });
    onSent();
    const { ok } = await sent;
    if (ok && memory.attempt === attempt) memory.attempt = null;
    if (pickingId.current !== keyboardId) return;
    pickingId.current = "";
    if (!ok) setFailedId(keyboardId);
    else if (keyboard.markup.one_time_keyboard) choose("hidden");
  }

  return {
    keyboard: rows,
    hidden,
    compact: Boolean(markup?.resize_keyboard),
    canToggle: hidden || !markup?.is_persistent,
    failed: failedId !== "" && failedId === keyboardId,
    toggle: () => choose(hidden ? "open" : "hidden"),
    pick,
  };
}

/** The composer is at its ordinary work. */
function useIsWriting({ enabled, mode, isRecording }: ComposerFacts): boolean {
  const isReviewing = useSlice(composerView, (view) => view.isMediaComposerOpen);
  const isReading = useSlice(threadModes, (modes) => modes.selectedMessages.length > 0 || modes.threadSearchOpen);
  return enabled && mode === "compose" && !isRecording && !isReviewing && !isReading;
}

/** What comes and goes within a moment, or covers the chat anyway: it holds a force reply back but moves no keys. */
function useIsUndisturbed(): boolean {
  const isBusy = useSlice(statusLine, (line) => line.busy);
  const isBackground = useSlice(layout, (state) => state.isBackground);
  const isViewing = useSlice(attachmentViewer, (state) => state.viewer !== null);
  return !isBusy && !isBackground && !isViewing;
}

function usePlaceholder(botPlaceholder: string) {
  const app = useApp();
  useLayoutEffect(() => {
    setBotPlaceholder(app, botPlaceholder);
    return () => setBotPlaceholder(app, "");
  }, [app, botPlaceholder]);
}

/** Once for each such message, ever: a reply that the user has taken back stays away. */
function useForceReply(storageKey: string, force: BotComposerMarkup | undefined, isFree: boolean) {
  const app = useApp();
  useEffect(() => {
    if (!force || force.answered || !isFree) return;
    const { id } = force.message;
    const { appliedForceIds } = app.resource(botMemory);
    if (appliedForceIds.has(id) || readStored(storageKey) === id) return;
    appliedForceIds.add(id);
    writeStored(storageKey, id);
    app.do.drafts.selectReplyTarget(id, force.message);
  }, [app, storageKey, force, isFree]);
}
