import { defineSlice } from "../../runtime/slice.ts";

/** The messages in which the selected text begins and ends. Their rows stay. */
export const selectionEnds = defineSlice("selectionEnds", "account", () => ({ ids: [] as readonly string[] }));
