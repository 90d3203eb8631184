/** The files of a drop or a paste. They can be read only while the event is being handled. */
export function dataTransferFiles({ files, items }: DataTransfer): File[] {
  return files.length > 0 ? [...files] : [...items].flatMap((item) => item.getAsFile() ?? []);
}
