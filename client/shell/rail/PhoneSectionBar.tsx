import { useUnreadTotals } from "../../conversations/list/listViews.ts";
import { BookmarkGlyph, ChatGlyph, PersonCircleGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import { InvitesButton } from "./InvitesButton.tsx";
import { RailButton } from "./RailButton.tsx";
import "./Rail.css";

/** The rail of a phone. It stands under the chat list only, so its first section is always the chosen one. */
export function PhoneSectionBar() {
  const app = useApp();
  return (
    <nav aria-label="Основные разделы">
      <div className="sectionBar" role="tablist" aria-label="Основные разделы">
        <RailButton
          role="tab"
          aria-selected
          label="Чаты"
          picture={<ChatGlyph />}
          count={useUnreadTotals().byFilter.all}
          onClick={app.do.navigation.showChatList}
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
