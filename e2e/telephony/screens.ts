import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MainScreen } from "../harness/screen.ts";
import { entries, section, showTelephony } from "./telephonyPages.ts";

const { pavel } = PEOPLE;

export const screens: readonly MainScreen[] = [
  { name: "telephony", person: pavel, reach: showTelephony },
  {
    name: "telephony-account",
    person: pavel,
    async reach(page) {
      await showTelephony(page);
      await entries(page, "SIP-аккаунты").first().getByRole("button", { name: "Изменить" }).click();
      await section(page, "Изменить SIP-аккаунт").waitFor();
    },
  },
];
