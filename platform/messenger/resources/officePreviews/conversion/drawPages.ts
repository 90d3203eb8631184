/*
 * Turns a flow of blocks into finished pages, each with a PNG, a thumbnail and the places of its
 * text. Layout works in points inside the margins; afterwards the marks are moved by the margins
 * and painted at a fixed number of pixels per point. One large and one small canvas serve all
 * pages, so a page must be painted and encoded before the next begins. Measuring and painting take
 * their font from the same function, so the widths given to the typesetter match the letters
 * drawn.
 */
import { join } from "node:path";
import { createCanvas, GlobalFonts, loadImage, type SKRSContext2D } from "@napi-rs/canvas";
import type { PreviewTextRun } from "../../../../../client/records/securePreview.ts";
import { pictureSize } from "../../attachments/pictureSize.ts";
import { Rejected, TOO_LARGE, type CopiedPage } from "../safeCopy.ts";
import type { Flow, TextStyle } from "./flow.ts";
import { paginate, typeset, type Mark } from "./typesetting.ts";

const FONTS = join(import.meta.dirname, "../../../../../client/look/fonts");
const FACES = ["Regular", "Italic", "SemiBold", "SemiBoldItalic"];
const MAX_PAGES = 200;
const MAX_PICTURE_PIXELS = 40_000_000;
/**
 * A page of 595 by 842 points becomes a canvas of 1488 by 2105 pixels.
 */
const PIXELS_PER_POINT = 2.5;
const THUMBNAIL_WIDTH = 224;
/** Our typeface runs wider than those of most documents. */
const FONT_SCALE = 0.95;
const INK = "#14262a";
const MISSING_PICTURE = "#eef3f2";

/** Every document is set in the messenger's own typeface. */
export async function drawPages({ page, blocks }: Flow): Promise<CopiedPage[]> {
  // Under one family name the canvas would take the last face for all.
  for (const face of FACES) GlobalFonts.registerFromPath(join(FONTS, `IBMPlexSans-${face}.woff2`), `Page${face}`);
  const canvas = createCanvas(Math.round(page.width * PIXELS_PER_POINT), Math.round(page.height * PIXELS_PER_POINT));
  // Keeps the page's proportions: 595 by 842 points give a thumbnail of 224 by 317.
  const small = createCanvas(THUMBNAIL_WIDTH, Math.round((THUMBNAIL_WIDTH * page.height) / page.width));
  const context = canvas.getContext("2d");
  const smallContext = small.getContext("2d");
  context.imageSmoothingQuality = smallContext.imageSmoothingQuality = "high";
  // Stays in force for all pages, so everything but text is painted in points.
  context.setTransform(PIXELS_PER_POINT, 0, 0, PIXELS_PER_POINT, 0, 0);

  const height = page.height - page.top - page.bottom;
  const room = { width: page.width - page.left - page.right, height, measure: createMeasure() };
  const sheets = paginate(typeset(blocks, room), height);
  if (sheets.length > MAX_PAGES) throw new Rejected(TOO_LARGE);

  const pages: CopiedPage[] = [];
  for (const sheet of sheets) {
    // The typesetter counts from inside the margins. Moved copies serve both the painting and the
    // text runs, so the two agree.
    const marks = sheet.marks.map((mark) => ({ ...mark, x: mark.x + page.left, y: mark.y + page.top }));
    // One point more than the page, because rounding can make the canvas slightly larger than the
    // page.
    context.clearRect(0, 0, page.width + 1, page.height + 1);
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, page.width + 1, page.height + 1);
    // One at a time: reading a picture is asynchronous, and later marks must land on top of
    // earlier ones.
    for (const mark of marks) await draw(context, mark);
    smallContext.drawImage(canvas, 0, 0, small.width, small.height);
    pages.push({
      width: page.width,
      height: page.height,
      image: new Uint8Array(canvas.encodeSync("png")),
      thumbnail: new Uint8Array(small.encodeSync("png")),
      runs: textRuns(marks, page),
    });
  }
  return pages;
}

/** Measures at the size in pixels that is drawn: small sizes are rounded letter by letter. */
function createMeasure(): (text: string, style: TextStyle) => number {
  const context = createCanvas(1, 1).getContext("2d");
  const known = new Map<string, number>();
  return (text, style) => {
    const font = fontOf(style, PIXELS_PER_POINT);
    // The same text in another font has another width, so the key holds both.
    let width = known.get(font + text);
    if (width === undefined) {
      context.font = font;
      known.set(font + text, (width = text ? context.measureText(text).width / PIXELS_PER_POINT : 0));
    }
    return width;
  };
}

function fontOf({ size, bold, italic }: TextStyle, scale: number): string {
  const face = `${bold ? "SemiBold" : ""}${italic ? "Italic" : ""}` || "Regular";
  // Bold text of size 10 at scale 2.5 gives "23.75px PageSemiBold, sans-serif".
  return `${(size * FONT_SCALE * scale).toFixed(2)}px Page${face}, sans-serif`;
}

async function draw(context: SKRSContext2D, mark: Mark): Promise<void> {
  const { x, y, width, height } = mark;
  if (mark.kind === "text") {
    const { size, colour = INK, underline, strike } = mark.style;
    const baseline = y + height * 0.8;
    context.fillStyle = colour;
    context.save();
    // Letters are painted in plain pixels at the very size they were measured at; the lines below
    // need the points back, hence the restore.
    context.resetTransform();
    context.font = fontOf(mark.style, PIXELS_PER_POINT);
    context.fillText(mark.text, x * PIXELS_PER_POINT, baseline * PIXELS_PER_POINT);
    context.restore();
    if (underline) context.fillRect(x, baseline + size * 0.12, width, size / 20);
    if (strike) context.fillRect(x, baseline - size * 0.28, width, size / 20);
    return;
  }
  const picture = mark.kind === "picture" && (await readPicture(mark.bytes));
  if (picture) return context.drawImage(picture, x, y, width, height);
  context.fillStyle = mark.kind === "fill" ? mark.colour : MISSING_PICTURE;
  context.fillRect(x, y, width, height);
}

/** Nothing for a chart, a drawing, a broken picture or one that would fill the memory: a grey box stands there. */
async function readPicture(bytes: Uint8Array | undefined) {
  // The size is taken from the bytes first, so that an oversized picture is turned away before it
  // is decoded.
  const size = bytes && pictureSize(bytes);
  if (!bytes || !size || size.width * size.height > MAX_PICTURE_PIXELS) return undefined;
  return loadImage(Buffer.from(bytes)).catch(() => undefined);
}

/**
 * Places are shares of the page, so they hold at whatever size it is shown: x 57 on a width of 595
 * becomes 0.0958. The order counts text marks alone, since the others are filtered out first.
 */
function textRuns(marks: Mark[], page: Flow["page"]): PreviewTextRun[] {
  const share = (length: number, whole: number) => Number((length / whole).toFixed(5));
  return marks
    .filter((mark) => mark.kind === "text")
    .map(({ text, style, x, y, width, height }, order) => ({
      text,
      order,
      link: style.link,
      x: share(x, page.width),
      y: share(y, page.height),
      width: share(width, page.width),
      height: share(height, page.height),
    }));
}
