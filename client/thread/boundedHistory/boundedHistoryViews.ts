import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyExtra, lazyView } from "../../frame/layout/lazyView.tsx";

/**
 * What a thread has only when its rows come and go. The environment is asked here itself: a bundler follows an import
 * behind a constant of another file.
 */
export const boundedHistoryViews =
  import.meta.env?.VITE_ENABLE_BOUNDED_HISTORY === "true"
    ? {
        Bars: lazyView(async () => (await import("./BoundedHistoryBars.tsx")).BoundedHistoryBars, null, lineFailure),
        Selection: lazyExtra(async () => (await import("./CrossMessageSelection.ts")).CrossMessageSelection),
        /** A player would fall silent with its row. */
        VoiceMessageButton: lazyView(
          async () => (await import("./VoiceMessageButton.tsx")).VoiceMessageButton,
          undefined,
          lineFailure,
        ),
      }
    : null;
