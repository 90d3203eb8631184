import { createStore } from "zustand/vanilla";
import { apiCorrectText } from "../../../core/endpoints/assistant.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import type { AiContext } from "../aiContext.ts";
import {
  buildPostInstructions,
  CUSTOM_TONE,
  isLanguageName,
  isTooLongForAi,
  normalizeAiLanguage,
  type PostChoices,
} from "./aiPresetRules.ts";
import { loadRecentAiLanguages, rememberAiLanguage } from "./recentLanguages.ts";

export type AiMode = "text" | "post";

export interface AiAssistantDraft extends PostChoices {
  /** What a plain run corrects; for a post, the brief. Until one is typed, the notes are it. */
  readonly source?: string;
  /** What the composer held when the result was asked for. */
  readonly baseComposerText: string;
  readonly result: string;
  readonly tone: string;
  readonly shorten: boolean;
  /** Empty for no translation. */
  readonly language: string;
  /** Raised by every result from the server, which the result's editor then loads. */
  readonly revision: number;
  /** The settings have changed since the result. */
  readonly dirty: boolean;
}

export interface AssistantState {
  readonly mode: AiMode;
  readonly drafts: Readonly<Record<AiMode, AiAssistantDraft>>;
  readonly composerText: string;
  /** The text that the editor was opened for, as last seen: the composer may hold another one since, or none. */
  readonly notes: string;
  readonly recentLanguages: readonly string[];
  readonly running: boolean;
  readonly applying: boolean;
  readonly error: string;
}

/** A variant of the composer's text, and a post, in the making. Only the newest run may write its answer. */
export class WritingAssistant {
  readonly view;
  readonly #context: AiContext;
  #run: AbortController | undefined;
  #hasBegun = false;

  /** `post` is one that was left unfinished. */
  constructor(context: AiContext, text: string, post?: AiAssistantDraft) {
    this.#context = context;
    const settings = {
      tone: "",
      shorten: false,
      language: "",
      instructions: "",
      format: "auto",
      emoji: "auto",
      audience: "",
    };
    const draft = { ...settings, baseComposerText: text, result: "", revision: 0, dirty: false };
    this.view = createStore<AssistantState>(() => ({
      mode: text.trim() ? "text" : "post",
      drafts: { text: { ...draft, source: text }, post: { ...draft, ...post } },
      composerText: text,
      notes: text,
      recentLanguages: loadRecentAiLanguages(context.accountId),
      running: false,
      applying: false,
      error: "",
    }));
  }

  /** A text is corrected at once, a post only when it is asked for. */
  begin(): void {
    if (!this.#hasBegun && this.view.getState().mode === "text") void this.runAiCorrection();
    this.#hasBegun = true;
  }

  /** A run ends when the text that it was given has changed. */
  followComposer(composerText: string, isSameText: boolean): void {
    const before = this.view.getState();
    if (composerText === before.composerText) return;
    this.#change("text", { source: composerText });
    this.view.setState({ composerText, notes: isSameText ? composerText : before.notes, error: "" });
    if (textToSend(this.view.getState()) !== textToSend(before)) this.cancel();
  }

  switchMode(mode: AiMode): void {
    this.cancel();
    this.view.setState({ mode, error: "" });
  }

  patch(changes: Partial<AiAssistantDraft>): void {
    this.cancel();
    const { mode, drafts } = this.view.getState();
    const { result } = changes;
    // The next run goes on from what the user has made of the variant.
    const source = mode === "text" && result !== undefined && { source: result };
    this.#change(mode, { ...changes, ...source, dirty: result === undefined && drafts[mode].result !== "" });
    this.showError("");
  }

  chooseLanguage(typed: string): void {
    const language = normalizeAiLanguage(typed);
    if (!isLanguageName(language)) {
      return this.showError("Название языка должно быть не длиннее 80 символов и занимать одну строку.");
    }
    const { recentLanguages } = this.view.getState();
    if (language)
      this.view.setState({ recentLanguages: rememberAiLanguage(this.#context.accountId, language, recentLanguages) });
    this.patch({ language });
  }

  showError(error: string): void {
    this.view.setState({ error });
  }

  cancel(): void {
    this.#run?.abort();
    this.view.setState({ running: false });
  }

  /** With `refine`, the result is worked on further rather than made anew. */
  async runAiCorrection(refine = false): Promise<void> {
    // Notes that were written anew are no correction, but whoever asks for the next version means them.
    if (!refine) this.view.setState(({ composerText, notes }) => ({ notes: composerText || notes }));
    const state = this.view.getState();
    const { mode, composerText } = state;
    const draft = state.drafts[mode];
    const text = textToSend(state, refine);
    const login = this.#context.login();
    if (state.running || state.applying || !text.trim() || !login) return;
    if (isTooLongForAi(text)) return this.showError("Для обработки сократите текст до 4000 символов.");

    const { signal } = (this.#run = new AbortController());
    const request = {
      text,
      mode,
      languageHint: "ru",
      tone: draft.tone === CUSTOM_TONE ? "" : draft.tone,
      targetLanguage: draft.language,
      shorten: draft.shorten,
      instructions: mode === "post" ? buildPostInstructions(draft) : draft.instructions,
      conversationId: mode === "post" ? this.#context.conversationId : undefined,
    };
    this.view.setState({ running: true, error: "" });
    try {
      const result = (await apiCorrectText(login.accessToken, request, signal)).corrected_text?.trim();
      // A late answer must not come back to a device that its person has left.
      if (signal.aborted || !login.isCurrent()) return;
      if (!result) throw new Error("Модель не вернула текст. Измените запрос и повторите попытку.");
      this.#change(mode, { result, baseComposerText: composerText, dirty: false, revision: draft.revision + 1 });
    } catch (failure) {
      if (!signal.aborted) this.showError(describeFailure(failure, "Не удалось подготовить текст. Попробуйте снова."));
    } finally {
      if (!signal.aborted) this.view.setState({ running: false });
    }
  }

  /** Tells whether `handOver` has taken the result. */
  async applyAiResult(handOver: (draft: AiAssistantDraft) => Promise<void>): Promise<boolean> {
    const state = this.view.getState();
    if (!isReadyToApply(state)) return false;
    this.view.setState({ applying: true, error: "" });
    try {
      await handOver(state.drafts[state.mode]);
      return true;
    } catch (failure) {
      this.showError(describeFailure(failure, "Не удалось сохранить черновик"));
      return false;
    } finally {
      this.view.setState({ applying: false });
    }
  }

  #change(mode: AiMode, changes: Partial<AiAssistantDraft>): void {
    this.view.setState(({ drafts }) => ({ drafts: { ...drafts, [mode]: { ...drafts[mode], ...changes } } }));
  }
}

/** Not by the result itself, while that is being handed over. */
export function hasComposerChanged({ mode, drafts, composerText, applying }: AssistantState): boolean {
  return !applying && composerText !== drafts[mode].baseComposerText;
}

export function isStale(state: AssistantState): boolean {
  return state.drafts[state.mode].dirty || hasComposerChanged(state);
}

export function isReadyToApply(state: AssistantState): boolean {
  return !state.applying && !state.running && !isStale(state) && state.drafts[state.mode].result.trim() !== "";
}

export function textToSend(state: AssistantState, refine = false): string {
  const { source = state.notes, result } = state.drafts[state.mode];
  if (state.mode === "text" && hasComposerChanged(state)) return state.composerText;
  return (refine && result) || source || state.composerText;
}
