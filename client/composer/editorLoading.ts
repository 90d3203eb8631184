import type { AppRuntime } from "../runtime/runtime.ts";
import { defineSlice } from "../runtime/slice.ts";
import type { RichComposer } from "./RichComposer.tsx";

/** The editor is too heavy for the start of the application; its code arrives afterwards. */
export const editorCode = defineSlice("editorCode", "device", () => ({
  RichComposer: null as typeof RichComposer | null,
}));

/** After a failure the plain field stays, and the next call tries again. */
export async function loadEditorCode(app: AppRuntime): Promise<void> {
  if (app.slice(editorCode).get().RichComposer) return;
  try {
    const { RichComposer } = await import("./RichComposer.tsx");
    app.slice(editorCode).set({ RichComposer });
  } catch (error) {
    console.warn("[composer] the editor could not be loaded", error);
  }
}
