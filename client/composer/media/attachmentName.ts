import { getFileEditMeta } from "../../core/media/fileEditMeta.ts";

/** The name that the user picked the file by: an export has another extension. */
export function attachmentName(file: File): string {
  return (getFileEditMeta(file)?.original ?? file).name;
}
