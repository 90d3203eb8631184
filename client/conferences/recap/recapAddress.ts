import type { Effect } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const RECAP_PARAMETER = "recap_attachment";

/** The recap that the page's address names. It outlives the sign-in that it may need. */
export const recapAddress = defineSlice("recapAddress", "device", readRecapAddress);

/** Also for a second link in the same tab: when only its fragment differs, the page is not loaded anew. */
export const recapAddressEffect: Effect = {
  id: "recap.followAddress",
  inputs: () => [],
  run(app) {
    const follow = () => app.slice(recapAddress).set(readRecapAddress());
    addEventListener("popstate", follow);
    return () => removeEventListener("popstate", follow);
  },
};

function readRecapAddress() {
  return {
    attachmentId: new URLSearchParams(globalThis.location?.search).get(RECAP_PARAMETER) ?? "",
    /** Null when the link leads to whichever is current. */
    revision: new URLSearchParams(globalThis.location?.hash.slice(1)).get("recap"),
  };
}
