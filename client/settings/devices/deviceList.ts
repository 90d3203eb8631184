import type { SignedInDevice } from "../../records/account.ts";
import { defineSlice } from "../../runtime/slice.ts";
import type { AccountList } from "../page/accountList.ts";

export const deviceList = defineSlice<AccountList<SignedInDevice> & { revokingIds: readonly string[] }>(
  "deviceList",
  "account",
  () => ({ items: null, loading: false, error: "", revokingIds: [] }),
);
