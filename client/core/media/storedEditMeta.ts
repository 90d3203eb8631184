import { type FileEditMeta, getFileEditMeta, setFileEditMeta } from "./fileEditMeta.ts";

interface StoredSource {
  blob: Blob;
  name: string;
  type: string;
  lastModified: number;
}

/** A file's edit record as a stored draft holds it: blobs, with what makes them files again. */
export interface StoredEditMeta extends Omit<FileEditMeta, "original" | "sources"> {
  original: Blob;
  originalName: string;
  originalType: string;
  originalLastModified: number;
  sources?: Record<string, StoredSource>;
}

export function serializeMediaEditMetadata(file: File): StoredEditMeta | undefined {
  const meta = getFileEditMeta(file);
  if (!meta) return undefined;
  const { original, sources = {} } = meta;
  return {
    ...meta,
    originalName: original.name,
    originalType: original.type,
    originalLastModified: original.lastModified,
    sources: Object.fromEntries(
      Object.entries(sources).map(([id, blob]) => [
        id,
        { blob, name: blob.name, type: blob.type, lastModified: blob.lastModified },
      ]),
    ),
  };
}

/** A record of another version, or a damaged one, costs the edits but not the picture. */
export function restoreMediaEditMetadata(file: File, stored: StoredEditMeta | undefined): File {
  if (stored?.version !== 1 || stored.recipe?.version !== 1 || !(stored.original instanceof Blob)) return file;
  const { original, originalName, originalType, originalLastModified, sources, ...rest } = stored;
  return setFileEditMeta(file, {
    ...rest,
    original: fileFrom({ blob: original, name: originalName, type: originalType, lastModified: originalLastModified }),
    sources: Object.fromEntries(
      Object.entries(sources ?? {})
        .filter(([, source]) => source?.blob instanceof Blob)
        .map(([id, source]) => [id, fileFrom(source)]),
    ),
  });
}

function fileFrom({ blob, name, type, lastModified }: StoredSource): File {
  return new File([blob], name, { type, lastModified });
}
