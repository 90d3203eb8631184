/*
 * Builds small Office files in memory from strings of XML. `workbookFile` and `documentFile` each
 * write a main part and hand it to `packageFile`, which adds the content types and the relations
 * and zips everything into a `File`. The keys of `Related` become relation ids, so the XML in the
 * main part can refer to other parts by them. Nothing is escaped on the way: names, texts and
 * addresses must already be valid XML.
 */
import { strToU8, zipSync } from "fflate";

// For tests and measurements: the smallest files that other programs still open.

export interface TestSheet {
  name: string;
  /** A text that begins with "<c" is taken as the cell's XML. */
  rows: (string | number)[][];
  /** XML that stands before and after the cells. */
  before?: string;
  after?: string;
  hidden?: boolean;
}

/** What the main part refers to: the type of the relation, and a part's path with its content, or an outer address. */
export type Related = Record<string, [type: string, target: string, content?: string | Uint8Array]>;

const SCHEMAS = "http://schemas.openxmlformats.org";
const RELATIONS = `${SCHEMAS}/officeDocument/2006/relationships`;
const MEDIA_TYPE = "application/vnd.openxmlformats-officedocument";
export const SHEET_XMLNS = `xmlns="${SCHEMAS}/spreadsheetml/2006/main" xmlns:r="${RELATIONS}"`;
export const TEXT_XMLNS = `xmlns:w="${SCHEMAS}/wordprocessingml/2006/main" xmlns:r="${RELATIONS}"`;

export function workbookFile(name: string, sheets: TestSheet[], related: Related = {}): File {
  // The id `s0` made here must equal the key of the same sheet in `parts` below, while sheet ids
  // and file names count from 1: the first sheet is `s0` in `sheet1.xml`.
  const list = sheets.map(
    (sheet, at) =>
      `<sheet name="${sheet.name}" sheetId="${at + 1}" r:id="s${at}"${sheet.hidden ? ' state="hidden"' : ""}/>`,
  );
  const parts = Object.fromEntries<Related[string]>(
    sheets.map((sheet, at) => [`s${at}`, ["worksheet", `worksheets/sheet${at + 1}.xml`, sheetXml(sheet)]]),
  );
  const main = `<workbook ${SHEET_XMLNS}><sheets>${list.join("")}</sheets></workbook>`;
  // `related` is spread last, so an entry keyed `s0` would take the place of the first sheet.
  return packageFile(name, ["xl", "workbook.xml", "spreadsheetml", "sheet"], main, { ...parts, ...related });
}

export function documentFile(name: string, body: string, related: Related = {}): File {
  const main = `<w:document ${TEXT_XMLNS}><w:body>${body}</w:body></w:document>`;
  return packageFile(name, ["word", "document.xml", "wordprocessingml", "document"], main, related);
}

/**
 * `xml:space` keeps spaces at the ends of the text, which a reader may otherwise drop.
 */
export function paragraph(text: string, properties = ""): string {
  return `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
}

function sheetXml({ rows, before = "", after = "" }: TestSheet): string {
  // Cells carry no reference of their own, so their place follows from their order in the row. An
  // empty text still has to be passed to fill a gap.
  const cell = (value: string | number) => {
    if (typeof value === "number") return `<c><v>${value}</v></c>`;
    return value.startsWith("<c") ? value : `<c t="inlineStr"><is><t>${value}</t></is></c>`;
  };
  const data = rows.map((row, at) => `<row r="${at + 1}">${row.map(cell).join("")}</row>`).join("");
  return `<worksheet ${SHEET_XMLNS}>${before}<sheetData>${data}</sheetData>${after}</worksheet>`;
}

function packageFile(name: string, [folder, file, language, kind]: string[], main: string, related: Related): File {
  // Paths of parts are relative to the main folder, whereas the content types name them from the
  // root of the package.
  const typed = (path: string, type: string) =>
    `<Override PartName="/${folder}/${path}" ContentType="${MEDIA_TYPE}.${language}.${type}+xml"/>`;
  // An entry without content is an outer address: it gets a relation but no file in the package.
  // Empty content still makes a file.
  const inner = Object.values(related).filter(([, , content]) => content !== undefined);
  // The root relation passes `main` as content merely to count as an inner part; `relationsXml`
  // does not write it out. Inner parts that do not end in `.xml` get no override and depend on the
  // defaults by extension.
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${SCHEMAS}/package/2006/content-types">
      <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      <Default Extension="jpeg" ContentType="image/jpeg"/>${typed(`${file}`, `${kind}.main`)}
      ${inner.map(([type, path]) => (path.endsWith(".xml") ? typed(path, type) : "")).join("")}</Types>`,
    "_rels/.rels": relationsXml({ main: ["officeDocument", `${folder}/${file}`, main] }),
    [`${folder}/${file}`]: main,
    [`${folder}/_rels/${file}.rels`]: relationsXml(related),
    ...Object.fromEntries(inner.map(([, path, content = ""]) => [`${folder}/${path}`, content])),
  };
  // `zipSync` takes bytes, so texts are encoded first and binary parts go in unchanged.
  const packed = Object.entries(parts).map(([path, part]) => [path, typeof part === "string" ? strToU8(part) : part]);
  return new File([new Uint8Array(zipSync(Object.fromEntries(packed)))], name, {
    type: `${MEDIA_TYPE}.${language}.${kind}`,
  });
}

function relationsXml(related: Related): string {
  const lines = Object.entries(related).map(([id, [type, target, content]]) => {
    const mode = content === undefined ? ' TargetMode="External"' : "";
    return `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${target}"${mode}/>`;
  });
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${lines.join("")}</Relationships>`;
}
