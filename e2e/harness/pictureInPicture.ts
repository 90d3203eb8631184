// A browser that can float a call offers that in a modal dialog a moment after joining, which would get in the way of
// whatever a flow presses next. So pages have the ability only once they ask for it.
import type { BrowserContext, Page } from "playwright";

type TestWindow = Window & { allowPictureInPicture?: () => void };

export async function withholdPictureInPicture(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    const real = Object.getOwnPropertyDescriptor(window, "documentPictureInPicture");
    Reflect.deleteProperty(window, "documentPictureInPicture");
    Object.defineProperty(document, "pictureInPictureEnabled", { value: false, configurable: true });
    (window as TestWindow).allowPictureInPicture = () => {
      if (real) Object.defineProperty(window, "documentPictureInPicture", real);
      Reflect.deleteProperty(document, "pictureInPictureEnabled");
    };
  });
}

/** Before the call, and until the page is loaded again. */
export function allowPictureInPicture(page: Page): Promise<void> {
  return page.evaluate(() => (window as TestWindow).allowPictureInPicture?.());
}
