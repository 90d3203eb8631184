import { convertHeicToJpeg } from "./heic.ts";

/** What an upload needs to know of a file that has been through the photo editor. */
export interface UploadEditMeta {
  /** The file as it was picked. */
  original: File;
  /** Send the original as a document, whatever was edited. */
  asFile?: boolean;
  /** The file already is the edited picture. */
  prepared?: boolean;
  replacesAttachmentId?: string;
}

export interface UploadPreparer {
  getFileEditMeta(file: File): UploadEditMeta | undefined;
  renderMediaFile(file: File): Promise<File>;
}

let preparer: UploadPreparer | null = null;

/** Until the photo editor registers, no file counts as edited. */
export function registerUploadPreparer(next: UploadPreparer | null): void {
  preparer = next;
}

/** One after another: each decoded picture takes tens of megabytes. */
export async function prepareUploadFiles(files: readonly File[]): Promise<File[]> {
  const prepared: File[] = [];
  for (const file of files) prepared.push(await prepareUploadFile(file));
  return prepared;
}

export function attachmentMetadataList(files: readonly File[]): { index: number; as_file: true }[] {
  return files.flatMap((file, index) => (preparer?.getFileEditMeta(file)?.asFile ? { index, as_file: true } : []));
}

/** For each replaced attachment, its id and the position of the file that takes its place. */
export function attachmentReplacements(files: readonly File[]): [string, number][] {
  return files.flatMap<[string, number]>((file, index) => {
    const replacedId = preparer?.getFileEditMeta(file)?.replacesAttachmentId;
    return replacedId ? [[replacedId, index]] : [];
  });
}

async function prepareUploadFile(file: File): Promise<File> {
  const edit = preparer?.getFileEditMeta(file);
  if (!preparer || !edit) return convertHeicToJpeg(file);
  if (edit.asFile) return edit.original;
  return edit.prepared ? file : preparer.renderMediaFile(file);
}
