import { getFileEditMeta } from "./fileEditMeta.ts";
import { convertHeicToJpeg } from "./heic.ts";

/** One after another: each decoded picture takes tens of megabytes. */
export async function prepareUploadFiles(files: readonly File[]): Promise<File[]> {
  const prepared: File[] = [];
  for (const file of files) prepared.push(await prepareUploadFile(file));
  return prepared;
}

export function attachmentMetadataList(files: readonly File[]): { index: number; as_file: true }[] {
  return files.flatMap((file, index) => (getFileEditMeta(file)?.asFile ? { index, as_file: true } : []));
}

/** For each replaced attachment, its id and the position of the file that takes its place. */
export function attachmentReplacements(files: readonly File[]): [string, number][] {
  return files.flatMap<[string, number]>((file, index) => {
    const replacedId = getFileEditMeta(file)?.replacesAttachmentId;
    return replacedId ? [[replacedId, index]] : [];
  });
}

async function prepareUploadFile(file: File): Promise<File> {
  const edit = getFileEditMeta(file);
  if (!edit) return convertHeicToJpeg(file);
  if (edit.asFile) return edit.original;
  if (edit.prepared) return file;
  const { renderMediaFile } = await import("./mediaImage.ts");
  return renderMediaFile(file);
}
