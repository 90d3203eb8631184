import { useOpenConversation, useUnreadTotals } from "../../conversations/list/listViews.ts";
import { BrandMark } from "../../look/brand/BrandMark.tsx";
import { classNames } from "../../look/classNames.ts";
import { chooseByKey } from "../../look/controls/options.ts";
import { BookmarkGlyph, ChevronLeftGlyph, ChevronRightGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { useMenuButton } from "../../look/overlays/useMenuButton.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { expandRail, layout } from "../../frame/layout/layoutState.ts";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { InvitesButton } from "./InvitesButton.tsx";
import { ProfileButton } from "./ProfileButton.tsx";
import { RailButton } from "./RailButton.tsx";
import { RailPlaces } from "./RailPlaces.tsx";
import { SECTIONS } from "./sections.ts";
import "./Rail.css";

const CreateMenu = lazyMenu(async () => (await import("./RailCreateMenu.tsx")).RailCreateMenu);

export function Rail() {
  // A tablet ignores the expanded flag but keeps it, and so has no use for the toggle.
  const canExpand = useSlice(layout, (state) => state.layoutMode === "desktop");
  const wide = useSlice(layout, (state) => state.spacesNavExpanded) && canExpand;
  return (
    <nav className={classNames("rail fixedHeight", wide && "rail-expanded")} aria-label="Разделы и пространства">
      {wide && (
        <p className="brand">
          <BrandMark size={24} />
          Велмо <span>Мессенджер</span>
        </p>
      )}
      <Sections wide={wide} />
      <RailPlaces wide={wide} />
      <div className="railUtility">
        <CreateButton wide={wide} />
        <SavedMessagesButton wide={wide} />
        <InvitesButton wide={wide} />
        <ProfileButton wide={wide} />
      </div>
      {canExpand && <RailToggle expanded={wide} />}
    </nav>
  );
}

function Sections({ wide }: { wide: boolean }) {
  const { selectSidebarFilter } = useApp().do.navigation;
  const activeFilter = useSlice(navigation, (place) =>
    place.sidebarScope || place.detailsPanel?.type === "profile" ? null : place.sidebarFilter,
  );
  const unread = useUnreadTotals();
  const sections = SECTIONS.filter(({ icon }) => icon);
  const tabStop = sections.find(({ filter }) => filter === activeFilter) ?? sections[0];
  return (
    <div
      className="railSections"
      role="tablist"
      aria-label="Группы чатов"
      aria-orientation="vertical"
      onKeyDown={chooseByKey}
    >
      {sections.map(({ filter, label, caption, icon: Icon }) => (
        <RailButton
          key={filter}
          role="tab"
          aria-selected={filter === activeFilter}
          tabIndex={filter === tabStop?.filter ? 0 : -1}
          wide={wide}
          label={label}
          caption={caption}
          picture={Icon && <Icon />}
          count={unread.byFilter[filter]}
          onClick={() => selectSidebarFilter(filter)}
        />
      ))}
    </div>
  );
}

function CreateButton({ wide }: { wide: boolean }) {
  const { button, menu } = useMenuButton();
  const label = "Создать пространство или папку";
  return (
    <>
      <RailButton wide={wide} label="Создать" aria-label={label} title={label} picture={<PlusGlyph />} {...button} />
      {menu && <CreateMenu label={label} {...menu} />}
    </>
  );
}

function SavedMessagesButton({ wide }: { wide: boolean }) {
  const app = useApp();
  const isCovered = useSlice(navigation, ({ detailsPanel, sidePage }) => detailsPanel !== null || sidePage !== null);
  const isOpen = useOpenConversation()?.type === "saved" && !isCovered;
  return (
    <RailButton
      aria-current={isOpen}
      wide={wide}
      label="Избранное"
      picture={<BookmarkGlyph />}
      onClick={() => void app.do.opening.openSavedMessages()}
    />
  );
}

function RailToggle({ expanded }: { expanded: boolean }) {
  const app = useApp();
  const label = expanded ? "Свернуть список пространств" : "Развернуть список пространств";
  return (
    <button
      type="button"
      className="railToggle fullTarget"
      aria-label={label}
      title={label}
      aria-expanded={expanded}
      onClick={() => expandRail(app, !expanded)}
    >
      {expanded ? <ChevronLeftGlyph size="tiny" /> : <ChevronRightGlyph size="tiny" />}
    </button>
  );
}
