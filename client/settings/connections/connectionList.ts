import type { OAuthConnectionDetails } from "../../records/account.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { AccountList } from "../page/accountList.ts";

export const connectionList = defineSlice<AccountList<OAuthConnectionDetails> & { revokingId: string }>(
  "connectionList",
  "account",
  () => ({ items: null, loading: false, error: "", revokingId: "" }),
);
