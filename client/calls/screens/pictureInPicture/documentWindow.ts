import { furnishWindow } from "./furnishWindow.ts";

interface DocumentPictureInPicture {
  readonly window: Window | null;
  requestWindow(size: { width: number; height: number }): Promise<Window>;
}

const WINDOW_SIZE = { width: 420, height: 360 };

/** Undefined in a browser that can only float a video. */
export function documentPictureInPicture(): DocumentPictureInPicture | undefined {
  return (window as { documentPictureInPicture?: DocumentPictureInPicture }).documentPictureInPicture;
}

/** An empty dark window with our styles. Null when the browser has none, or refuses it. */
export async function requestDocumentWindow(): Promise<Window | null> {
  try {
    const opened = (await documentPictureInPicture()?.requestWindow(WINDOW_SIZE)) ?? null;
    if (opened) furnishWindow(opened.document);
    return opened;
  } catch (error) {
    console.info("The browser refused a separate window", error);
    return null;
  }
}
