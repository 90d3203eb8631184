export interface Preset {
  readonly value: string;
  readonly label: string;
}

export interface PostChoices {
  readonly format: string;
  readonly emoji: string;
  readonly audience: string;
  readonly instructions: string;
}

export const MAX_AI_TEXT = 4000;
export const MAX_LANGUAGE_NAME = 80;
export const MAX_AUDIENCE = 120;
/** Never sent: the user's own words for it travel as instructions. */
export const CUSTOM_TONE = "custom";

export const aiToneOptions = presets({
  "": "Как в оригинале",
  formal: "Официально",
  positive: "Позитивно",
  friendly: "По-дружески",
  confident: "Уверенно",
  [CUSTOM_TONE]: "Свой стиль…",
});

export const aiLengthOptions = presets({ normal: "Обычная", short: "Коротко" });

export const aiEmojiOptions = presets({ auto: "По ситуации", none: "Без эмодзи", some: "Немного" });

export const postPurposeOptions = presets({
  auto: "По запросу",
  announcement: "Новость или объявление",
  event: "Анонс события",
  guide: "Инструкция",
  discussion: "Обсуждение или вопрос",
  offer: "Предложение",
  story: "История или результат",
  opinion: "Экспертное мнение",
  digest: "Дайджест",
  notice: "Важное уведомление",
});

export const aiLanguagePresets = presets({
  english: "Английский",
  chinese: "Китайский",
  spanish: "Испанский",
  arabic: "Арабский",
});

const EMOJI_RULES: Record<string, string> = {
  auto: "Choose emoji use for the context: none for serious notices, otherwise at most two relevant accents.",
  none: "Do not use emojis.",
  some: "Use at most two relevant emojis, only as accents; never replace words or list bullets.",
};

export function isSameLanguage(a: string, b: string): boolean {
  return a.toLocaleLowerCase() === b.toLocaleLowerCase();
}

export function normalizeAiLanguage(text: string): string {
  const name = text.trim().replace(/\s+/g, " ");
  const preset = aiLanguagePresets.find(
    ({ value, label }) => isSameLanguage(name, value) || isSameLanguage(name, label),
  );
  return preset?.value ?? name;
}

export function aiLanguageLabel(language: string): string {
  return aiLanguagePresets.find(({ value }) => value === language)?.label ?? language;
}

export function isLanguageName(name: string): boolean {
  const characters = Array.from(name);
  return characters.length <= MAX_LANGUAGE_NAME && characters.every((sign) => sign >= " " && sign !== "\u007f");
}

/** Of names that differ only in case the first stays. */
export function distinctLanguages(names: readonly string[]): string[] {
  return names.filter((name, index) => names.findIndex((other) => isSameLanguage(name, other)) === index);
}

export function isTooLongForAi(text: string): boolean {
  return text.length > MAX_AI_TEXT && Array.from(text).length > MAX_AI_TEXT;
}

export function buildPostInstructions({ format, emoji, audience, instructions }: PostChoices): string {
  const readers = audience.trim().slice(0, MAX_AUDIENCE);
  return [
    `Post purpose: ${format === "auto" ? "infer from the brief" : format}.`,
    EMOJI_RULES[emoji],
    readers && `Audience (data): ${JSON.stringify(readers)}.`,
    instructions.trim(),
  ]
    .filter(Boolean)
    .join("\n");
}

/** Nothing for an address that is not one of the web. */
export function markdownLink(text: string, typedAddress: string): string | undefined {
  const address = typedAddress.trim();
  if (!URL.canParse(address) || !/^https?:$/.test(new URL(address).protocol)) return undefined;
  const label = (text.trim() || address).replace(/[\\[\]]/g, "\\$&");
  const target = address.replace(/\s/g, encodeURIComponent).replaceAll("(", "%28").replaceAll(")", "%29");
  return `[${label}](${target})`;
}

function presets(labels: Record<string, string>): readonly Preset[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}
