import { hasEdits } from "./editHistory.ts";
import { copyOfFile, editMetaOf, getFileEditMeta, setFileEditMeta } from "./fileEditMeta.ts";

export function isImageFile({ type, name }: Pick<File, "type" | "name">): boolean {
  return type.startsWith("image/") || /\.hei[cf]$/i.test(name);
}

export function isSentAsFile(file: File): boolean {
  return getFileEditMeta(file)?.asFile === true;
}

/** Either way it starts again from the untouched original; the edits stay in the record. */
export function cloneFileAsAttachmentMode(file: File, asFile: boolean): File {
  const meta = editMetaOf(file);
  return setFileEditMeta(copyOfFile(meta.original), { ...meta, asFile, prepared: false });
}

/** Pictures go together: all as originals if one does, unless that would show what was painted over. */
export function appendUniqueFiles(current: readonly File[], added: readonly File[]): File[] {
  const files = [...current];
  const known = new Set(current.map(identity));
  for (const file of added) {
    if (!known.has(identity(file))) files.push(file);
    known.add(identity(file));
  }
  const showsEdits = current.some((file) => hasEdits(file) && !isSentAsFile(file));
  const asFile = !showsEdits && [...current, ...added].some(isSentAsFile);
  const joins = (file: File) => isImageFile(file) && isSentAsFile(file) !== asFile;
  return files.map((file) => (joins(file) ? cloneFileAsAttachmentMode(file, asFile) : file));
}

function identity({ name, size, lastModified }: File): string {
  return `${name}:${size}:${lastModified}`;
}
