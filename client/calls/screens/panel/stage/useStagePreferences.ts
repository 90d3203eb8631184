import { useState } from "react";
import { readStored, writeStored } from "../../../../core/storage/webStorage.ts";
import { GALLERY_DENSITIES, STRIP_PLACEMENTS } from "./layoutRules.ts";

export function useStagePreferences() {
  const [density, setDensity] = useStoredChoice("velmo.call.gallery-density", GALLERY_DENSITIES, 20);
  const [hideNonVideo, setHideNonVideo] = useStoredChoice("velmo.call.hide-non-video", [0, 1], 0);
  const [stripPlacement, setStripPlacement] = useStoredChoice(
    "velmo.call.screen-share-strip",
    STRIP_PLACEMENTS,
    "auto",
  );
  return {
    density,
    setDensity,
    hideNonVideo: hideNonVideo === 1,
    setHideNonVideo: (hide: boolean) => setHideNonVideo(hide ? 1 : 0),
    stripPlacement,
    setStripPlacement,
  };
}

function useStoredChoice<T extends string | number>(key: string, choices: readonly T[], usual: NoInfer<T>) {
  const [choice, setChoice] = useState(() => {
    const stored = readStored(key);
    return choices.find((known) => String(known) === stored) ?? usual;
  });
  function choose(next: T) {
    setChoice(next);
    writeStored(key, String(next));
  }
  return [choice, choose] as const;
}
