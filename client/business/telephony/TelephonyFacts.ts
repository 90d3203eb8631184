import type { SpaceTelephony } from "../../records/telephony.ts";
import type { SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";

/** What every section of the page is told. */
export interface TelephonyFacts extends SpaceFacts {
  readonly telephony: SpaceTelephony;
}
