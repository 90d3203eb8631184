const SAMPLE = "Велмо English";
const FONTS = ['400 14px "IBM Plex Sans"', '600 14px "IBM Plex Sans"'];
const LONGEST_WAIT_MS = 3000;

/** For whoever measures text. It never rejects: after a failed or slow load, text is set in the next font. */
export async function waitForTypographyFonts(): Promise<void> {
  const timeout = Promise.withResolvers<void>();
  const timer = setTimeout(timeout.resolve, LONGEST_WAIT_MS);
  await Promise.race([Promise.allSettled(FONTS.map((font) => document.fonts.load(font, SAMPLE))), timeout.promise]);
  clearTimeout(timer);
}

export function areTypographyFontsLoaded(): boolean {
  return FONTS.every((font) => document.fonts.check(font, SAMPLE));
}
