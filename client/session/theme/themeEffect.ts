import { writeStored } from "../../core/storage/webStorage.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { normalizeAppearance, normalizeLightTheme, resolveTheme } from "../record/deviceLookRules.ts";
import { sessionState } from "../sessionState.ts";

/** The themes for a light and for a dark system. The index page paints one before any module has loaded. */
const START_THEMES_KEY = "velmo.start-themes.v1";

/** Keeps the document in the theme of this device, following the system where the device says so. */
export const themeEffect: Effect = {
  id: "session.theme",
  inputs: (app) => Object.values(lookOf(app)),
  run(app) {
    const { known, appearance, lightTheme } = lookOf(app);
    if (!known) return;
    const themeFor = (systemPrefersDark: boolean) => resolveTheme(appearance, lightTheme, systemPrefersDark);
    writeStored(START_THEMES_KEY, `${themeFor(false)} ${themeFor(true)}`);

    const darkSystem = matchMedia("(prefers-color-scheme: dark)");
    function paint() {
      const theme = themeFor(darkSystem.matches);
      document.documentElement.dataset.theme = theme;
      document.documentElement.style.colorScheme = theme === "dark" ? "dark" : "light";
    }
    paint();
    darkSystem.addEventListener("change", paint);
    return () => darkSystem.removeEventListener("change", paint);
  },
};

function lookOf(app: AppRuntime) {
  const { session, sessionCheckState } = app.slice(sessionState).get();
  return {
    known: session !== null || sessionCheckState === "ready",
    appearance: normalizeAppearance(session?.currentDevice?.appearance),
    lightTheme: normalizeLightTheme(session?.currentDevice?.light_theme),
  };
}
