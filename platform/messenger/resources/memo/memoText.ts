export const EMPTY_MEMO = "# Факты\n\n# Принятые решения\n\n# План\n\n# Полезное\n";

const TICK = /^(\s*[-*]\s\[)[ xX](\]\s)/;

/** Adds lines at the end of a section, which is made when the memo lacks it. */
export function appendToSection(markdown: string, title: string, added: string[]): string {
  const lines = markdown.trimEnd().split(/\r?\n/);
  const heading = lines.findIndex((line) => /^#\s/.test(line) && line.slice(1).trim() === title);
  if (heading < 0) return `${[...lines, "", `# ${title}`, ...added].join("\n").trimStart()}\n`;
  const next = lines.findIndex((line, place) => place > heading && /^#\s/.test(line));
  const last = lines.slice(0, next < 0 ? undefined : next).findLastIndex((line) => line.trim());
  return `${lines.toSpliced(last + 1, 0, ...added).join("\n")}\n`;
}

/** The text of the task on this line, whether ticked or not; undefined where there is none. */
export function taskAt(markdown: string, line: number): string | undefined {
  const text = markdown.split(/\r?\n/)[line] ?? "";
  return TICK.test(text) ? text.replace(TICK, "") : undefined;
}

/** Finds the task by its text when lines have moved; undefined when it is gone. */
export function tickTask(markdown: string, line: number, task: string, checked: boolean): string | undefined {
  const lines = markdown.split(/\r?\n/);
  const isTask = (text = "") => TICK.test(text) && text.replace(TICK, "") === task;
  const place = isTask(lines[line]) ? line : lines.findIndex((text) => isTask(text));
  if (place < 0) return undefined;
  return lines.with(place, lines[place]?.replace(TICK, `$1${checked ? "x" : " "}$2`) ?? "").join("\n");
}

/** What stands in for the AI: the gist of a text is its first two sentences, without the greeting. */
export function gistOf(text: string): string {
  const plain = text
    .replace(/^(коллеги|привет|всем привет|добрый день)[,!.]\s*/i, "")
    .replace(/^[>#\s]+|^\d+\.\s/gm, "")
    .replace(/\s+/g, " ")
    .trim();
  const gist = plain.split(/(?<=[.!?])\s/, 2).join(" ");
  return gist.charAt(0).toUpperCase() + gist.slice(1);
}
