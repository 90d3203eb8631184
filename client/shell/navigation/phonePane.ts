import type { PhonePane } from "../../frame/navigation/navigationState.ts";

interface Place {
  phonePane: PhonePane;
  phoneReturnPane: PhonePane;
  detailsPanel: object | null;
}

/** The pane that a phone has to show: never one that has nothing in it. */
export function settlePhonePane({ phonePane, phoneReturnPane, detailsPanel }: Place, hasOpenChat: boolean): PhonePane {
  if (detailsPanel) return "details";
  const pane = phonePane === "details" ? phoneReturnPane : phonePane;
  return pane === "thread" && !hasOpenChat ? "list" : pane;
}
