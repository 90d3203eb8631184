import { defineSlice } from "../../runtime/slice.ts";

export const RECAP_PARAMETER = "recap_attachment";

/** The recap that the page's address names. It outlives the sign-in that it may need. */
export const recapRoute = defineSlice("recapRoute", "device", () => ({ attachmentId: readRecapAddress() }));

export function readRecapAddress(): string {
  return new URLSearchParams(globalThis.location?.search).get(RECAP_PARAMETER) ?? "";
}
