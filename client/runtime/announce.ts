import type { Announcements, AppRuntime } from "./runtime.ts";

/** Tells the folders above that something has happened. A listener that fails keeps no other from hearing it. */
export function announce<Name extends keyof Announcements>(
  app: AppRuntime,
  name: Name,
  news: Announcements[Name],
): void {
  for (const feature of app.features) {
    try {
      feature.hears?.[name]?.(app, news as never);
    } catch (error) {
      console.error(`[announcements] a listener of ${name} failed`, error);
    }
  }
}
