/*
 * Opens a zipped office file in memory and lets readers go from part to part by its relations. The
 * file's kind, its entry names and their claimed sizes are checked before anything is unpacked.
 * After that each part finds its relations beside itself and hands out further parts on request.
 * Entry names are kept in lower case, and so are the paths looked up among them.
 */
import { posix } from "node:path";
import { unzipSync, type Unzipped } from "fflate";
import { BROKEN, Rejected, TOO_LARGE, UNSUPPORTED } from "../safeCopy.ts";
import { children, parseXml, type XmlElement } from "./xml.ts";

/** One file inside a document, and the ways from it to the others. Nothing outside the package is ever read. */
export interface PackagePart {
  bytes: Uint8Array;
  /**
   * Parses again at each call, so a caller should keep the result.
   */
  xml(take?: (element: XmlElement) => boolean): XmlElement;
  /** By the id of the relation, or by the last word of its type. */
  related(idOrType: string | undefined): PackagePart | undefined;
  /**
   * The target just as the file states it; the caller must check it before use.
   */
  link(id: string | undefined): string | undefined;
}

const MAX_UNPACKED_BYTES = 200 * 1024 * 1024;
const MAX_ENTRIES = 5000;
const COMPOUND_FILE_SIGNATURE = "d0cf11e0";
const ACTIVE_PART = /vbaProject[^/]*\.bin$|\/activeX\/|\/macrosheets\//i;

/** Checks the file, and gives its main part. */
export function openPackage(file: Buffer, mostUnpackedBytes = MAX_UNPACKED_BYTES): PackagePart {
  if (file.length === 0) throw new Rejected(BROKEN);
  // Comes before the zip test: an encrypted document is wrapped in a compound file, not a zip, and
  // would otherwise count as merely unsupported.
  if (file.toString("hex", 0, 4) === COMPOUND_FILE_SIGNATURE && file.includes("EncryptedPackage", 0, "utf16le")) {
    throw new Rejected({ status: "unsupported", failure: "encrypted_document" });
  }
  if (file.toString("latin1", 0, 2) !== "PK") throw new Rejected(UNSUPPORTED);
  checkEntries(file, mostUnpackedBytes);
  const entries = new Map(Object.entries(unzip(file, () => true)).map(([name, bytes]) => [name.toLowerCase(), bytes]));
  // The empty path stands for the package itself, whose relations are in "_rels/.rels".
  const main = partAt(entries, "", new Uint8Array()).related("officeDocument");
  if (!main) throw new Rejected(UNSUPPORTED);
  return main;
}

/** Reads only the directory. An entry is never unpacked beyond the size that it claims there. */
function checkEntries(file: Buffer, mostBytes: number): void {
  let size = 0;
  let count = 0;
  unzip(file, ({ name, originalSize, size: packedSize }) => {
    if (ACTIVE_PART.test(name)) throw new Rejected({ status: "blocked", failure: "unsafe_document" });
    // The larger of the two sizes counts, so an entry that claims to unpack to nothing still adds
    // its packed size.
    size += Math.max(originalSize, packedSize);
    if (size > mostBytes || ++count > MAX_ENTRIES) throw new Rejected(TOO_LARGE);
    return false;
  });
}

function unzip(
  file: Buffer,
  filter: (entry: { name: string; size: number; originalSize: number }) => boolean,
): Unzipped {
  try {
    return unzipSync(file, { filter });
  } catch (error) {
    // A refusal thrown inside the filter keeps its own reason; other errors mean a broken file.
    throw error instanceof Rejected ? error : new Rejected(BROKEN);
  }
}

function partAt(entries: Map<string, Uint8Array>, path: string, bytes: Uint8Array): PackagePart {
  const folder = posix.dirname(path);
  const list = entries.get(posix.join(folder, "_rels", `${posix.basename(path)}.rels`));
  const relations = new Map<string | undefined, XmlElement["attributes"]>();
  for (const { attributes } of children(list && parseXml(textOf(list)), "Relationship")) {
    // Filed under both keys. Where several relations share a type, the type finds the last one, so
    // pictures must be asked for by id.
    relations.set(posix.basename(attributes.Type ?? ""), attributes).set(attributes.Id ?? "", attributes);
  }
  return {
    bytes,
    xml: (take) => parseXml(textOf(bytes), take),
    related(idOrType) {
      const target = relations.get(idOrType)?.Target;
      // From "word/document.xml", "media/image1.png" leads to "word/media/image1.png". Resolving
      // from "/" keeps "../" from climbing above the package.
      const targetPath = target ? posix.resolve("/", folder, target).slice(1).toLowerCase() : "";
      const content = entries.get(targetPath);
      return content && partAt(entries, targetPath, content);
    },
    link: (id) => relations.get(id)?.Target,
  };
}

function textOf(bytes: Uint8Array): string {
  // A first byte of 0xff is the start of a UTF-16 byte order mark.
  return new TextDecoder(bytes[0] === 0xff ? "utf-16le" : "utf-8").decode(bytes);
}
