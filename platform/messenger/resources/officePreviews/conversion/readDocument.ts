/*
 * Reads the main part of a text document into a flow of paragraphs and tables. Blocks are read
 * recursively, because table cells and text boxes hold blocks of their own. Each property is
 * searched for through layers, from the element itself down to the document's defaults. The list
 * counter is shared by the whole reading, so a paragraph must be read just once and in document
 * order.
 */
import { Rejected, UNSUPPORTED } from "../safeCopy.ts";
import type { Block, Flow, Inline, Paragraph, Table, TextStyle } from "./flow.ts";
import { createListCounter } from "./listMarkers.ts";
import type { PackagePart } from "./officePackage.ts";
import { child, children, descendant, hexColour, isOn, numberIn, valueOf, type XmlElement } from "./xml.ts";

/** Sets of properties, the nearest first: an element's own, its style's, those of the styles under that. */
type Layers = (XmlElement | undefined)[];

const TWIPS_PER_POINT = 20;
/**
 * There are 914,400 to an inch and 72 points to an inch.
 */
const EMUS_PER_POINT = 12_700;
/**
 * Ends the search when styles are based on each other in a circle.
 */
const MAX_STYLE_DEPTH = 10;
const SAFE_LINK = /^(https?|mailto|velmo):/i;
const LINK_COLOUR = "#0d5f8a";
/** They only stand around content: fields, tracked insertions, controls. */
const WRAPPERS = new Set(["sdt", "sdtContent", "ins", "moveTo", "smartTag", "fldSimple", "customXml"]);

/** The body's text, lists, tables and pictures. Headers, notes, comments and shapes are left out. */
export function readDocument(main: PackagePart): Flow {
  const body = child(main.xml(), "body");
  if (!body) throw new Rejected(UNSUPPORTED);
  const sheet = main.related("styles")?.xml();
  const styles = new Map(children(sheet, "style").map((style) => [style.attributes.styleId, style]));
  const usualStyle = [...styles.values()].find(
    ({ attributes }) => attributes.type === "paragraph" && attributes.default,
  );
  const nextListItem = createListCounter(main.related("numbering")?.xml());

  // Collects one set of properties, "pPr" or "rPr", from a style and those it is based on. A style
  // without that set leaves an empty layer, which the searches pass over; an unknown id ends the
  // chain.
  function styled(styleId: string | undefined, set: string, depth = 0): Layers {
    const style = styleId && depth < MAX_STYLE_DEPTH && styles.get(styleId);
    return style ? [child(style, set), ...styled(valueOf(style, "basedOn"), set, depth + 1)] : [];
  }

  function readBlocks(parent: XmlElement, inTable: boolean): Block[] {
    return contentOf(parent).flatMap((element): Block[] => {
      if (element.name === "tbl") return [readTable(element)];
      if (element.name !== "p") return [];
      // What stands in a floating box follows the paragraph that holds it.
      const boxes = children(element, "r").flatMap((run) => descendant(run, "txbxContent") ?? []);
      return [readParagraph(element, inTable), ...boxes.flatMap((box) => readBlocks(box, inTable))];
    });
  }

  function readParagraph(element: XmlElement, inTable: boolean): Paragraph {
    const own = child(element, "pPr");
    // A paragraph that names no style takes the document's default one.
    const styleId = valueOf(own, "pStyle") ?? usualStyle?.attributes.styleId;
    // A table's style usually takes back the document's spacing.
    const defaults = inTable ? undefined : child(sheet, "docDefaults", "pPrDefault", "pPr");
    const inherited = [...styled(styleId, "pPr"), defaults];
    // The numbering may come from the style alone. The list level's own properties cannot be asked
    // yet, as they are known only once the item is.
    const list = nearest([own, ...inherited], "numPr");
    // This moves the count on, so it must run once per paragraph.
    const item = list && nextListItem(valueOf(list, "numId"), Number(valueOf(list, "ilvl") ?? 0));
    // The list level ranks below the paragraph's own properties but above its style.
    const layers = [own, item?.properties, ...inherited];
    const runLayers = [...styled(styleId, "rPr"), child(sheet, "docDefaults", "rPrDefault", "rPr")];
    // Searches for the attribute, not the element: a paragraph that sets only its left indent
    // still gets the hanging indent of its style.
    const setting = (name: string, attribute: string) =>
      layers.map((layer) => child(layer, name)?.attributes[attribute]).find((value) => value !== undefined);
    const length = (name: string, attribute: string) => points(setting(name, attribute), 0, 400);
    // A hanging indent pulls the first line back: left 36 and hanging 18 start it at 18 points. It
    // wins over a first-line indent.
    const hanging = length("ind", "hanging");
    // Only proportional spacing is given in 240ths of a line, so 360 means 1.5. Fixed heights are
    // set as single spacing.
    const isProportional = (setting("spacing", "lineRule") ?? "auto") === "auto";
    return {
      kind: "paragraph",
      inlines: readInlines(element, runLayers),
      style: textStyle([child(own, "rPr"), ...runLayers]),
      align: setting("jc", "val"),
      indent: length("ind", "left") ?? length("ind", "start"),
      firstLine: hanging ? -hanging : length("ind", "firstLine"),
      marker: item?.marker,
      before: length("spacing", "before"),
      after: length("spacing", "after"),
      lineSpacing: isProportional ? (numberIn(setting("spacing", "line"), 240, 720) ?? 240) / 240 : 1,
      startsPage: isOn(nearest(layers, "pageBreakBefore")),
      keepsWithNext: isOn(nearest(layers, "keepNext")),
    };
  }

  function readInlines(parent: XmlElement, inherited: Layers, link?: string): Inline[] {
    return contentOf(parent).flatMap((element) => {
      if (element.name === "hyperlink") {
        const target = main.link(element.attributes.id) ?? "";
        // A link of another kind loses its target, but its text stays.
        return readInlines(element, inherited, SAFE_LINK.test(target) ? target : undefined);
      }
      const own = child(element, "rPr");
      // The run's own look comes first, then its character style, then what the paragraph passes
      // down.
      const layers = [own, ...styled(valueOf(own, "rStyle"), "rPr"), ...inherited];
      if (element.name !== "r" || isOn(nearest(layers, "vanish"))) return [];
      // Spread last, so a link's colour and underline replace those of the document.
      const style = { ...textStyle(layers), ...(link && { link, colour: LINK_COLOUR, underline: true }) };
      return element.children.flatMap((piece) => readPiece(piece, style));
    });
  }

  function readPiece(piece: XmlElement, style: TextStyle): Inline[] {
    switch (piece.name) {
      case "t":
        return [{ kind: "text", text: piece.text, style }];
      case "noBreakHyphen":
        return [{ kind: "text", text: "-", style }];
      case "tab":
        return [{ kind: "tab" }];
      case "br":
      case "cr":
        return [{ kind: piece.attributes.type === "page" ? "pageBreak" : "lineBreak" }];
      case "drawing": {
        // The text in this box is already set as blocks after the paragraph, so it must not leave
        // a picture here too.
        if (descendant(piece, "txbxContent")) return [];
        const { cx, cy } = descendant(piece, "extent")?.attributes ?? {};
        // Without a usable size a side becomes 1,000,000 / 12,700, about 79 points.
        const side = (emus?: string) => (numberIn(emus, EMUS_PER_POINT, 1e8) ?? 1e6) / EMUS_PER_POINT;
        // A drawing without an embedded picture has no bytes but keeps its size, so its room on
        // the page remains.
        const bytes = main.related(descendant(piece, "blip")?.attributes.embed)?.bytes;
        return [{ kind: "picture", bytes, width: side(cx), height: side(cy) }];
      }
      default:
        return [];
    }
  }

  function readTable(element: XmlElement): Table {
    const own = child(element, "tblPr");
    const borders = nearest([own, ...styled(valueOf(own, "tblStyle"), "tblPr")], "tblBorders");
    // Looks through wrappers, so that rows and cells inside content controls are found as well.
    const named = (parent: XmlElement, name: string) => contentOf(parent).filter((one) => one.name === name);
    // One drawn side is enough to rule the whole table.
    const isDrawn = (sides?: XmlElement) => sides?.children.some((side) => isOn(side) && side.attributes.val !== "nil");
    return {
      kind: "table",
      ruled: Boolean(isDrawn(borders) || isDrawn(descendant(element, "tcBorders"))),
      columns: children(child(element, "tblGrid"), "gridCol").map(
        ({ attributes }) => points(attributes.w, 1, 2000) ?? 99,
      ),
      rows: named(element, "tr").map((row) =>
        named(row, "tc").map((cell) => {
          const properties = child(cell, "tcPr");
          // A merge without a value continues the cell above; "restart" begins a new one.
          const merge = child(properties, "vMerge");
          return {
            blocks: readBlocks(cell, true),
            span: Math.trunc(numberIn(valueOf(properties, "gridSpan"), 1, 63) ?? 1),
            fill: hexColour(child(properties, "shd")?.attributes.fill),
            continues: merge && merge.attributes.val !== "restart",
          };
        }),
      ),
    };
  }

  // The section properties directly in the body are those of the last section; their page is used
  // for the whole document.
  return { page: pageOf(child(body, "sectPr")), blocks: readBlocks(body, false) };
}

function pageOf(section: XmlElement | undefined): Flow["page"] {
  const size = child(section, "pgSz")?.attributes;
  const margin = (side: string) => points(child(section, "pgMar")?.attributes[side], 14, 100) ?? 57;
  return {
    width: points(size?.w, 290, 1200) ?? 595,
    height: points(size?.h, 290, 1200) ?? 842,
    top: margin("top"),
    right: margin("right"),
    bottom: margin("bottom"),
    left: margin("left"),
  };
}

function textStyle(layers: Layers): TextStyle {
  // Sizes are written in half points: 22 means 11 points, which is also the fallback.
  return {
    size: (numberIn(nearest(layers, "sz")?.attributes.val, 8, 144) ?? 22) / 2,
    bold: isOn(nearest(layers, "b")),
    italic: isOn(nearest(layers, "i")),
    underline: isOn(nearest(layers, "u")),
    strike: isOn(nearest(layers, "strike")),
    colour: hexColour(nearest(layers, "color")?.attributes.val),
  };
}

/**
 * Returns the first element found even if it switches the property off, so a run can undo the bold
 * of its style.
 */
function nearest(layers: Layers, name: string): XmlElement | undefined {
  return layers.map((layer) => child(layer, name)).find(Boolean);
}

/**
 * Recursive, because wrappers can stand inside each other.
 */
function contentOf(parent: XmlElement): XmlElement[] {
  return parent.children.flatMap((element) => (WRAPPERS.has(element.name) ? contentOf(element) : [element]));
}

/**
 * The limits are in points, the value in twips: 1440 gives 72. Zero stays 0 and is not taken for
 * missing.
 */
function points(twips: string | undefined, least: number, most: number): number | undefined {
  const value = numberIn(twips, least * TWIPS_PER_POINT, most * TWIPS_PER_POINT);
  return value && value / TWIPS_PER_POINT;
}
