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

/** A picture that joins originals becomes an original too. */
export function appendUniqueFiles(current: readonly File[], added: readonly File[]): File[] {
  const asFile = current.some(isSentAsFile);
  const known = new Set(current.map(identity));
  const files = [...current];
  for (const file of added) {
    if (known.has(identity(file))) continue;
    known.add(identity(file));
    files.push(asFile && (getFileEditMeta(file) || isImageFile(file)) ? cloneFileAsAttachmentMode(file, true) : file);
  }
  return files;
}

function identity({ name, size, lastModified }: File): string {
  return `${name}:${size}:${lastModified}`;
}
