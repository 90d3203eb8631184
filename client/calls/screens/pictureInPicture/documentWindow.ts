// The styles come as text: they are there for the window's first paint, and also without a network.
import avatar from "../../../core/avatars/Avatar.css?inline";
import button from "../../../look/controls/Button.css?inline";
import iconButton from "../../../look/controls/IconButton.css?inline";
import { installTypographyFonts } from "../../../look/fonts/installTypographyFonts.ts";
import glyph from "../../../look/icons/glyph.css?inline";
import reset from "../../../look/reset.css?inline";
import banner from "../../../look/status/Banner.css?inline";
import tokens from "../../../look/tokens.css?inline";
import tones from "../../../look/tones.css?inline";
import compactCall from "../compact/CompactCall.css?inline";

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

/** Makes an empty document ready for a compact call. */
function furnishWindow(target: Document): void {
  const look = [reset, tones, glyph, button, iconButton, banner].join("\n");
  const textContent = [tokens, `@layer look {${look}}`, avatar, compactCall].join("\n");
  target.documentElement.lang = "ru";
  target.documentElement.dataset.theme = "dark";
  target.head.append(Object.assign(target.createElement("style"), { textContent }));
  installTypographyFonts(target);
}
