const KILOBYTE = 1024;
const MEGABYTE = 1024 * 1024;

export function formatFileSize(bytes: number): string {
  if (bytes < KILOBYTE) return `${bytes} Б`;
  return bytes < MEGABYTE ? `${(bytes / KILOBYTE).toFixed(1)} КБ` : `${(bytes / MEGABYTE).toFixed(1)} МБ`;
}

/** "PDF · 1.5 КБ", or the text alone where the size is not known. */
export function withFileSize(text: string, bytes: number): string {
  return bytes > 0 ? `${text} · ${formatFileSize(bytes)}` : text;
}

/** Signs that turn the direction of writing: with one, "fdp.exe" reads "exe.pdf". */
const TURNING_SIGNS = /[\u202a-\u202e\u2066-\u2069]/g;

/** Some senders percent-encode the name; one that merely holds a percent sign stays as it is. */
export function decodeFileName(name: string): string {
  let decoded = name;
  try {
    decoded = decodeURIComponent(name);
  } catch {}
  return decoded.replace(TURNING_SIGNS, "");
}
