import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";

declare module "../../runtime/runtime.ts" {
  interface Feature {
    /** For the feature that processes video: whether this device can both blur and replace a background. */
    isBackgroundEffectSupported?(): boolean;
  }
}

const support = defineResource("videoEffectSupport", "device", (app) => {
  try {
    return app.features.some((feature) => feature.isBackgroundEffectSupported?.());
  } catch (error) {
    console.warn("[settings] the test for video effects failed", error);
    return false;
  }
});

/** Asked once a start. */
export function isVideoEffectSupported(app: AppRuntime): boolean {
  return app.resource(support);
}
