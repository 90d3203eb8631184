import "./SharedFileIcon.css";

/** A sheet of paper with the file's extension on it. */
export function SharedFileIcon({ filename }: { filename: string }) {
  const extension = /\.([a-z\d]{1,4})$/i.exec(filename)?.[1]?.toLowerCase();
  return <span className="sharedFileIcon fixedHeight" data-extension={extension} aria-hidden />;
}
