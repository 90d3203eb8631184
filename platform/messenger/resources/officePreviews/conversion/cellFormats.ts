/*
 * Reads the cell formats of a workbook and writes numbers by their patterns in Russian. A format
 * is put together from separate lists of fonts, fills and number patterns, to which it refers by
 * number, and its colours may come from the theme. Numbers are left to numfmt, with the pattern
 * prepared beforehand and the case of month names put right afterwards.
 */
import { format } from "numfmt";
import type { PreviewCellStyle } from "../../../../../client/records/securePreview.ts";
import type { PackagePart } from "./officePackage.ts";
import { child, children, descendant, hexColour, isOn, isTrue, numberIn, valueOf, type XmlElement } from "./xml.ts";

export interface CellFormat {
  style: Omit<PreviewCellStyle, "id">;
  /** How numbers and dates are written. */
  pattern: string;
}

export const PLAIN_FORMAT: CellFormat = { style: { fontSize: 11, verticalAlign: "bottom" }, pattern: "General" };

/** Files name these by number alone. Dates are as a Russian system shows them. */
const BUILT_IN_PATTERNS: Record<string, string> = {
  1: "0",
  2: "0.00",
  3: "#,##0",
  4: "#,##0.00",
  9: "0%",
  10: "0.00%",
  11: "0.00E+00",
  12: "# ?/?",
  13: "# ??/??",
  14: "dd\\.mm\\.yyyy",
  15: "d-mmm-yy",
  16: "d-mmm",
  17: "mmm-yy",
  18: "h:mm AM/PM",
  19: "h:mm:ss AM/PM",
  20: "h:mm",
  21: "h:mm:ss",
  22: "dd\\.mm\\.yyyy h:mm",
  37: "#,##0;-#,##0",
  38: "#,##0;-#,##0",
  39: "#,##0.00;-#,##0.00",
  40: "#,##0.00;-#,##0.00",
  45: "mm:ss",
  46: "[h]:mm:ss",
};
/**
 * The order matters, as a colour's theme number is an index into this list: 1 is dk1.
 */
const THEME_COLOURS = ["lt1", "dk1", "lt2", "dk2", "accent1", "accent2", "accent3", "accent4", "accent5", "accent6"];
/**
 * Indexes 8 to 15 repeat the first eight, so 10 gives the same red as 2.
 */
const FIRST_INDEXED_COLOURS = ["000000", "ffffff", "ff0000", "00ff00", "0000ff", "ffff00", "ff00ff", "00ffff"];
const HORIZONTAL: Record<string, string> = {
  left: "left",
  center: "center",
  centerContinuous: "center",
  right: "right",
  justify: "justify",
};
const MONTH = /^(январь|февраль|март|апрель|май|июнь|июль|август|сентябрь|октябрь|ноябрь|декабрь)$/i;
/**
 * Day 0 of the count from 1904 is day 1462 of the count from 1900.
 */
const DAYS_FROM_1900_TO_1904 = 1462;

/** In the order in which cells refer to them. */
export function readCellFormats(workbook: PackagePart): CellFormat[] {
  const sheet = workbook.related("styles")?.xml();
  const theme = workbook.related("theme")?.xml();
  const scheme = theme && descendant(theme, "clrScheme");
  const fonts = children(child(sheet, "fonts"), "font");
  const fills = children(child(sheet, "fills"), "fill");
  const patterns = new Map<string | undefined, string | undefined>(Object.entries(BUILT_IN_PATTERNS));
  for (const { attributes } of children(child(sheet, "numFmts"), "numFmt")) {
    // The file's own patterns are set after the built-in ones and replace those with the same
    // number.
    patterns.set(attributes.numFmtId, attributes.formatCode);
  }

  return children(child(sheet, "cellXfs"), "xf").map((xf) => {
    // A format without a font number takes the first font.
    const font = fonts[Number(xf.attributes.fontId ?? 0)];
    const fill = child(fills[Number(xf.attributes.fillId ?? 0)], "patternFill");
    const { horizontal = "", vertical, wrapText } = child(xf, "alignment")?.attributes ?? {};
    // In a solid fill the foreground colour is what covers the cell; other fills give no
    // background.
    return {
      pattern: patterns.get(xf.attributes.numFmtId) ?? PLAIN_FORMAT.pattern,
      style: {
        fontSize: numberIn(valueOf(font, "sz"), 4, 96) ?? PLAIN_FORMAT.style.fontSize,
        fontFamily: valueOf(font, "name"),
        bold: isOn(child(font, "b")),
        italic: isOn(child(font, "i")),
        textColor: colourOf(child(font, "color"), scheme),
        backgroundColor:
          fill?.attributes.patternType === "solid" ? colourOf(child(fill, "fgColor"), scheme) : undefined,
        horizontalAlign: Object.hasOwn(HORIZONTAL, horizontal) ? HORIZONTAL[horizontal] : undefined,
        verticalAlign: vertical === "top" || vertical === "center" ? vertical : "bottom",
        wrapText: isTrue(wrapText),
      },
    };
  });
}

export function writeNumber(value: number, pattern: string, datesFrom1904: boolean): string {
  // Tax and account numbers are read and searched digit by digit.
  if (pattern === PLAIN_FORMAT.pattern && Number.isSafeInteger(value)) return String(value);
  // Quoted text, brackets and escaped signs are removed first, so the "d" of [Red] does not make a
  // date. A pattern with only hours and minutes is no date either and is not shifted.
  const isDate = /[dy]/i.test(pattern.replaceAll(/"[^"]*"|\[[^\]]*\]|\\./g, ""));
  const shifted = isDate && datesFrom1904 ? value + DAYS_FROM_1900_TO_1904 : value;
  // Between the parts of a date a full stop is no decimal sign.
  const literal = isDate ? pattern.replaceAll(/(?<=[dmy])\./gi, "\\.") : pattern;
  // A pattern that numfmt cannot use gives the bare number instead of an error.
  const text = format(literal, shifted, { locale: "ru", throws: false, invalid: String(value) }).trim();
  // Only a day right before the full month name calls for the genitive; "mmmm yyyy" keeps "Март".
  return /d[\\\s"]+mmmm(?!m)/i.test(pattern) ? text.replace(/\p{L}{3,}/gu, monthAfterDay) : text;
}

/** "8 марта", where the month alone is "Март". */
function monthAfterDay(word: string): string {
  // "январь" becomes "января", "май" becomes "мая" and "Март" becomes "марта". Other words, such
  // as "года", stay as they are.
  return MONTH.test(word) ? word.toLowerCase().replace(/[ьй]$/, "я").replace(/т$/, "та") : word;
}

function colourOf(colour: XmlElement | undefined, scheme: XmlElement | undefined): string | undefined {
  const { rgb, theme, indexed, tint } = colour?.attributes ?? {};
  const themed = child(scheme, THEME_COLOURS[Number(theme)] ?? "")?.children[0]?.attributes;
  const listed = Number(indexed) < 16 ? FIRST_INDEXED_COLOURS[Number(indexed) % 8] : undefined;
  // A direct colour comes first, then the theme, then the index. lastClr goes before val, because
  // for a system colour val is a name and not a hex value.
  const hex = hexColour(rgb ?? themed?.lastClr ?? themed?.val ?? listed);
  const shift = numberIn(tint, -1, 1) ?? 0;
  return hex?.replaceAll(/[\da-f]{2}/g, (digits) => {
    const channel = Number.parseInt(digits, 16);
    // A positive tint moves each channel towards 255 and a negative one towards 0: 100 becomes 178
    // at 0.5 and 50 at -0.5.
    const tinted = Math.round(channel + shift * (shift > 0 ? 255 - channel : channel));
    return tinted.toString(16).padStart(2, "0");
  });
}
