import { publicAppBase } from "../../core/links/appLinks.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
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

/** For one in a message. Left to the browser, it would open a second messenger. */
export function followRecapLink(app: AppRuntime, link: string): boolean {
  const url = URL.parse(link);
  if (!url?.searchParams.has(RECAP_PARAMETER) || url.origin !== URL.parse(publicAppBase())?.origin) return false;
  history.replaceState(history.state, "", url.search + url.hash);
  app.slice(recapAddress).set(readRecapAddress());
  return true;
}

function readRecapAddress() {
  return {
    attachmentId: new URLSearchParams(globalThis.location?.search).get(RECAP_PARAMETER) ?? "",
    /** Null when the link leads to whichever is current. */
    revision: new URLSearchParams(globalThis.location?.hash.slice(1)).get("recap"),
  };
}
