import type { Options } from "mdast-util-from-markdown";

type Extension = NonNullable<Options["extensions"]>[number];
type Construct = Exclude<NonNullable<Extension["text"]>[string], unknown[] | undefined>;

export class TooCostly extends Error {}

/** In the unit of a budget, which is one character read. */
const TOKEN_COST = 12;
/** For any token the parser may go through all that it holds so far; this many cost as much as one character. */
const HELD_PER_UNIT = 16;

/** Every character at which some syntax can begin; the negative ones stand for tabs and line ends. */
const SYNTAX_CODES = ["null", ...Array.from({ length: 133 }, (_, index) => index - 5)];

/**
 * Counts what the parser really does, and ends it with `TooCostly` when the budget is spent. So no guess about the
 * text can be wrong, and unlike a clock it gives the same answer on every machine.
 */
export function parsingMeter(budget: number): Extension {
  const metered = new WeakSet<object>();
  let left = budget;
  let isInFence = () => false;
  function spend(cost: number) {
    if ((left -= cost) < 0) throw new TooCostly();
  }

  // It is tried before all other syntax and never matches: that is the way into each of the parser's tokenizers.
  const meter: Construct = {
    partial: true,
    previous: () => false,
    tokenize(effects, _matched, passed) {
      spend(1);
      if (metered.has(effects)) return passed;
      metered.add(effects);
      const { consume, enter } = effects;
      const { sliceSerialize } = this;
      let mostHeld = 0;
      const readsFence = () => this.currentConstruct?.name === "codeFenced";
      const spendOnToken = (type?: string) => {
        if (type === "codeFenced") isInFence = readsFence;
        const held = this.events.length;
        // Many at once were not read but inserted, around a stretch that was copied and resolved again for them.
        const inserted = held - mostHeld > 6 ? 16 : 0;
        mostHeld = Math.max(mostHeld, held);
        // Within a fence the parser never looks back, so a long listing costs only its length.
        const isCode = type === "chunkFlow" ? isInFence() : readsFence();
        spend(TOKEN_COST + (isCode ? 0 : ((1 + inserted) * held) / HELD_PER_UNIT));
      };
      effects.consume = (code) => (spend(1), consume(code));
      effects.enter = (type, fields) => (spendOnToken(type), enter(type, fields));
      this.sliceSerialize = (token, expandTabs) => (
        spendOnToken((token as { type?: string }).type),
        sliceSerialize(token, expandTabs)
      );
      return passed;
    },
  };
  const everywhere = Object.fromEntries(SYNTAX_CODES.map((code) => [code, meter]));
  return { document: everywhere, flow: everywhere, contentInitial: everywhere, string: everywhere, text: everywhere };
}
