import { isWebAddress, publicAppBase } from "../../core/links/appLinks.ts";
import { RECAP_PARAMETER } from "./recapAddress.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";

/** Opens the recap at that turn, on the server that holds it. Empty when there is nothing to link to. */
export function recapTurnLink(attachmentId: string, revision: string, turnId: string): string {
  // The desktop's own pages have no address that others could open.
  const url = URL.parse(isDesktop() ? publicAppBase() : location.origin);
  if (!url || !isWebAddress(url) || !attachmentId) return "";
  url.searchParams.set(RECAP_PARAMETER, attachmentId);
  url.hash = new URLSearchParams({ recap: revision, turn: turnId }).toString();
  return url.href;
}
