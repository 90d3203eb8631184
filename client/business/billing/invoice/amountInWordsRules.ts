import { plural, type PluralForms } from "../../../look/plural.ts";

const UNITS = ["", "один", "два", "три", "четыре", "пять", "шесть", "семь", "восемь", "девять"];
const FEMININE_UNITS = ["", "одна", "две", ...UNITS.slice(3)];
const TEENS = [
  "десять",
  "одиннадцать",
  "двенадцать",
  "тринадцать",
  "четырнадцать",
  "пятнадцать",
  "шестнадцать",
  "семнадцать",
  "восемнадцать",
  "девятнадцать",
];
const TENS = [
  "",
  "",
  "двадцать",
  "тридцать",
  "сорок",
  "пятьдесят",
  "шестьдесят",
  "семьдесят",
  "восемьдесят",
  "девяносто",
];
const HUNDREDS = [
  "",
  "сто",
  "двести",
  "триста",
  "четыреста",
  "пятьсот",
  "шестьсот",
  "семьсот",
  "восемьсот",
  "девятьсот",
];

/** From the lowest group of three digits upwards. */
const SCALES: readonly { readonly units: readonly string[]; readonly forms?: PluralForms }[] = [
  { units: UNITS },
  { units: FEMININE_UNITS, forms: ["тысяча", "тысячи", "тысяч"] },
  { units: UNITS, forms: ["миллион", "миллиона", "миллионов"] },
  { units: UNITS, forms: ["миллиард", "миллиарда", "миллиардов"] },
];

/** "Двадцать одна тысяча один рубль 00 копеек" */
export function amountInWordsRu(rubles: number): string {
  const whole = Math.max(0, Math.floor(rubles || 0));
  return `${numberToRussianWords(whole)} ${plural(whole, ["рубль", "рубля", "рублей"])} 00 копеек`;
}

/** Up to the billions. */
export function numberToRussianWords(number: number): string {
  const words = SCALES.flatMap(({ units, forms }, scale) => {
    const group = Math.floor(number / 1000 ** scale) % 1000;
    return group === 0 ? [] : [[...groupWords(group, units), forms ? plural(group, forms) : ""]];
  });
  const text = words.toReversed().flat().filter(Boolean).join(" ") || "ноль";
  return text.charAt(0).toUpperCase() + text.slice(1);
}

function groupWords(group: number, units: readonly string[]): (string | undefined)[] {
  const rest = group % 100;
  const isTeen = rest >= 10 && rest <= 19;
  return [
    HUNDREDS[Math.floor(group / 100)],
    ...(isTeen ? [TEENS[rest - 10]] : [TENS[Math.floor(rest / 10)], units[rest % 10]]),
  ];
}
