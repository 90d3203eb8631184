/**
 * Signs format words only where a person who formats puts them: right before the first word and right behind the last.
 * In `2*3*4`, `*.ts`, `f(*a)` and `_id и user_name` they mean something else.
 */
export const FORMAT = [
  // They follow a blank, a bracket, a quotation mark or an emoji. Yet people write "и/**или**".
  String.raw`(?<=^|[\s\p{Ps}\p{Pi}\p{So}\uFE0F"']|[/\p{Pd}](?=\*\*))`,
  // `__init__` is a name.
  String.raw`(?!__\w+__)(?<sign>\*{1,3}|_{1,3}|~~)`,
  // No words begin as in `*.ts`, `f(*)` or the face `*_*`, or end as in `f(*a, *`.
  String.raw`(?!["'*_~]*(?:[\s.,:;/\p{Pe}]|$))(?<words>(?:(?!\k<sign>|\n\n)[^])+)(?<![\s\p{Ps}]["'/]?)`,
  // Only bold text ends in the middle of a word, as in `**S**MART`.
  String.raw`\k<sign>(?:(?<=\*\*)|(?![\p{L}\p{N}]))`,
].join("");

/** At the end of a text, or one key before it. */
const LAST_FORMAT = new RegExp(`${FORMAT}(?=.?$)`, "u");

/** What a typed text becomes when its last sign closes a format, or null. */
export function formatTyped(text: string): string | null {
  return LAST_FORMAT.test(text) ? text.replace(LAST_FORMAT, "$<words>") : null;
}
