import { isRecord, messageOf } from "../../../shared/untrusted.ts";
import { waitForTypographyFonts } from "../../look/fonts/waitForTypographyFonts.ts";
import { MISSING_CODE_ADVICE } from "../../runtime/later.ts";
import { defineResource } from "../../runtime/runtime.ts";
import type { DiagramPicture } from "./diagramRenderer.ts";
import { LONGEST_DIAGRAM_SOURCE } from "./diagramSource.ts";
import type { DiagramTheme } from "./diagramTheme.ts";

export interface DiagramOutcome {
  picture?: DiagramPicture;
  error?: string;
  /** The failure was not the diagram's own. */
  canRetry?: boolean;
}

export interface DiagramView {
  showsCode: boolean;
  /** Of the full-screen view; null while that is closed. */
  zoom: number | null;
}

const KEPT = 60;
const TOO_LARGE: DiagramOutcome = { error: "Она слишком велика. Разбейте её на несколько." };

/** What outlives a diagram's block, so that it comes back as it was and is drawn once. */
export class DiagramStore {
  readonly #outcomes = new Map<string, DiagramOutcome>();
  readonly #views = new Map<string, DiagramView>();
  #lastDrawing: Promise<unknown> = Promise.resolve();

  outcome(renderKey: string): DiagramOutcome | undefined {
    return this.#outcomes.get(renderKey);
  }

  view(key: string): DiagramView {
    return this.#views.get(key) ?? { showsCode: false, zoom: null };
  }

  keepView(key: string, view: DiagramView): void {
    keep(this.#views, key, view);
  }

  /** Waits for its turn. Gives nothing when it is no longer wanted by then. */
  draw(renderKey: string, source: string, theme: DiagramTheme, wanted: AbortSignal) {
    const drawing = this.#lastDrawing.then(async () => {
      const outcome = this.outcome(renderKey) ?? (await attempt(source, theme, wanted));
      if (outcome && !outcome.canRetry) keep(this.#outcomes, renderKey, outcome);
      return outcome;
    });
    this.#lastDrawing = drawing;
    return drawing;
  }
}

export const diagramStore = defineResource("diagrams", "account", () => new DiagramStore());

async function attempt(source: string, theme: DiagramTheme, wanted: AbortSignal): Promise<DiagramOutcome | null> {
  if (source.length > LONGEST_DIAGRAM_SOURCE) return TOO_LARGE;
  try {
    const [{ renderDiagram }] = await Promise.all([import("./diagramRenderer.ts"), waitForTypographyFonts()]);
    // Keys and frames get their turn between two diagrams.
    await new Promise((resume) => setTimeout(resume));
    return wanted.aborted ? null : { picture: await renderDiagram(source, theme) };
  } catch (error) {
    if (isRecord(error) && error.code === "LIMIT") return TOO_LARGE;
    // The renderer fetches the code of each kind of diagram by itself.
    const wasNotFetched = /failed to load|dynamically imported module|module script/i.test(messageOf(error));
    return wasNotFetched ? { error: MISSING_CODE_ADVICE, canRetry: true } : { error: messageOf(error) };
  }
}

function keep<Value>(kept: Map<string, Value>, key: string, value: Value): void {
  kept.delete(key);
  kept.set(key, value);
  if (kept.size > KEPT) kept.delete(kept.keys().next().value ?? "");
}
