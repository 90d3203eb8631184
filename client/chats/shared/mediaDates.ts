export interface MediaDay<Item> {
  readonly key: string;
  readonly label: string;
  readonly items: Item[];
}

export interface MediaMonth<Item> {
  readonly key: string;
  readonly label: string;
  readonly shortLabel: string;
  /** Empty for the items without a date. */
  readonly year: string;
  readonly days: MediaDay<Item>[];
}

interface Dated {
  readonly message: { readonly created_at: string };
}

const MONTH = new Intl.DateTimeFormat("ru-RU", { month: "long" });
const SHORT_MONTH = new Intl.DateTimeFormat("ru-RU", { month: "short" });
const DAY = new Intl.DateTimeFormat("ru-RU", { weekday: "short", day: "numeric", month: "long" });
const UNDATED = "undated";

/** By the local calendar, in the order of the items. */
export function groupSharedMediaByMonthAndDay<Item extends Dated>(newestFirst: readonly Item[]): MediaMonth<Item>[] {
  const months: MediaMonth<Item>[] = [];
  for (const item of newestFirst) {
    const date = new Date(item.message.created_at);
    const isDated = !Number.isNaN(date.getTime());
    const monthKey = isDated ? `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}` : UNDATED;
    const dayKey = isDated ? `${monthKey}-${twoDigits(date.getDate())}` : UNDATED;

    let month = months.at(-1);
    if (month?.key !== monthKey) {
      const names = isDated ? monthNames(date) : { label: "Без даты", shortLabel: "—", year: "" };
      months.push((month = { key: monthKey, ...names, days: [] }));
    }
    const day = month.days.at(-1);
    if (day?.key === dayKey) day.items.push(item);
    else month.days.push({ key: dayKey, label: isDated ? DAY.format(date) : "Дата неизвестна", items: [item] });
  }
  return months;
}

function monthNames(date: Date) {
  const year = String(date.getFullYear());
  const shortLabel = capitalised(SHORT_MONTH.format(date).replace(/\.$/, ""));
  return { label: `${capitalised(MONTH.format(date))} ${year}`, shortLabel, year };
}

function capitalised(word: string): string {
  return word.charAt(0).toUpperCase() + word.slice(1);
}

function twoDigits(number: number): string {
  return String(number).padStart(2, "0");
}
