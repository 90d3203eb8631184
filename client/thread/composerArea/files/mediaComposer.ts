import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";

/** Fetch its code before it opens: the field moves into it, and must not be gone for a single letter. */
export const DraftMediaComposer = lazyMenu(
  async () => (await import("./DraftMediaComposer.tsx")).DraftMediaComposer,
  "Не удалось открыть редактор",
);
