import { useApp, useSlice } from "../../../runtime/context.ts";
import { mergeVideoEffect } from "../../../session/record/sessionRecordRules.ts";
import { sessionState } from "../../../session/sessionState.ts";
import type { EffectSettings } from "./effectRules.ts";
import { resolveVideoBackgroundImageUrl } from "./videoBackgrounds.ts";
import { isVideoEffectSupported } from "./videoEffectSupport.ts";

/** The account's effect as the call room takes it. */
export function useVideoEffectInputs(): EffectSettings {
  const app = useApp();
  const session = useSlice(sessionState, (state) => state.session);
  const videoEffect = mergeVideoEffect(session?.videoEffect);
  return {
    videoEffect,
    // The test starts the graphics driver, which a call without an effect should not wait for.
    videoEffectSupported: videoEffect.mode !== "none" && isVideoEffectSupported(app),
    videoBackgroundImageUrl: resolveVideoBackgroundImageUrl(
      videoEffect.selected_background_id,
      session?.videoBackgrounds ?? [],
      session?.accessToken ?? "",
    ),
  };
}
