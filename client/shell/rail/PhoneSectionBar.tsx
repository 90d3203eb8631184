import { useUnreadTotals } from "../../conversations/list/listViews.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { BookmarkGlyph, ChatGlyph, PersonCircleGlyph, PhoneGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { InvitesButton } from "./InvitesButton.tsx";
import { RailButton } from "./RailButton.tsx";
import "./Rail.css";

/** The rail of a phone. It stands under the sidebar only, so one of its first two sections is the chosen one. */
export function PhoneSectionBar() {
  const app = useApp();
  const inCalls = useSlice(navigation, (place) => place.sidebarFilter === "calls");
  return (
    <nav aria-label="Основные разделы">
      <div className="sectionBar" role="tablist" aria-label="Основные разделы">
        <RailButton
          role="tab"
          aria-selected={!inCalls}
          label="Чаты"
          picture={<ChatGlyph />}
          count={useUnreadTotals().byFilter.all}
          onClick={app.do.navigation.showChatList}
        />
        <RailButton
          role="tab"
          aria-selected={inCalls}
          label="Звонки"
          picture={<PhoneGlyph />}
          onClick={() => app.do.navigation.selectSidebarFilter("calls")}
        />
        <InvitesButton asTab />
        <RailButton
          role="tab"
          aria-selected={false}
          label="Избранное"
          picture={<BookmarkGlyph />}
          onClick={() => void app.do.opening.openSavedMessages()}
        />
        <RailButton
          role="tab"
          aria-selected={false}
          label="Профиль"
          picture={<PersonCircleGlyph />}
          onClick={app.do.ownProfile.openOwnProfile}
        />
      </div>
    </nav>
  );
}
