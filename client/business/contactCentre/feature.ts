import type { Feature } from "../../runtime/runtime.ts";

export const contactCentreFeature: Feature = {
  spaceParts: async () => ({
    tabs: [
      (await import("./ContactCentreTab.tsx")).contactCentreTab,
      (await import("../embedding/EmbeddingTab.tsx")).embeddingTab,
    ],
  }),
};
