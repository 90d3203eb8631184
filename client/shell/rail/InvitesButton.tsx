import { inviteOnlySignupActive } from "../../core/config/runtimeConfig.ts";
import { EnvelopeGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { invitesState } from "../../session/invites/invitesState.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { RailButton } from "./RailButton.tsx";

/** `asTab`: one of the sections of the phone's bar. */
export function InvitesButton({ wide, asTab }: { wide?: boolean; asTab?: boolean }) {
  const app = useApp();
  const isOpen = useSlice(navigation, (place) => place.sidePage === "invites");
  const remaining = useSlice(invitesState, (state) => state.invitesSummary?.remaining_invites);
  if (!inviteOnlySignupActive) return null;
  return (
    <RailButton
      {...(asTab ? { role: "tab", "aria-selected": isOpen } : { "aria-current": isOpen })}
      wide={wide}
      label="Инвайты"
      picture={<EnvelopeGlyph />}
      count={remaining}
      quietCount
      onClick={() => app.do.navigation.showSidePage(isOpen ? null : "invites")}
    />
  );
}
