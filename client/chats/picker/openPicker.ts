import { defineSlice } from "../../runtime/slice.ts";

export type PickedFor = "group" | "space";

/** What the open picker adds people to, when they can also be looked up by a list of phone numbers. */
export const openPicker = defineSlice("openPicker", "account", () => ({ numbersFor: null as PickedFor | null }));
