import type { Glyph } from "../look/icons/glyph.tsx";
import type { AppRuntime } from "../runtime/runtime.ts";

/** One item of a menu or a bar. An ordered table lists them. */
export interface Command<Facts> {
  readonly icon: Glyph;
  /** Something is lost by it. */
  readonly danger?: boolean;
  label(facts: Facts): string;
  isOffered(facts: Facts): boolean;
  isDisabled?(app: AppRuntime, facts: Facts): boolean;
  run(app: AppRuntime, facts: Facts): unknown;
}
