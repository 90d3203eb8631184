import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from "react";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { EditProfile } from "../profile/EditProfile.tsx";
import { Overview } from "../profile/Overview.tsx";
import { useProfileEditing } from "../profile/useProfileEditing.ts";
import { settingsNavItems, type SettingsPage, settingsPageTitles } from "./settingsPages.ts";
import "./OwnProfilePage.css";

/** The own profile with all personal settings: an overview, and one page behind each of its entries. */
export function OwnProfilePage() {
  const app = useApp();
  const { page, pane, show } = usePageChange();
  const editing = useProfileEditing(() => show("overview"));
  const isHeld = page === "edit" && editing.busy;
  useAccountLists();

  function back() {
    if (isHeld) return;
    if (page === "overview") return app.do.navigation.closeDetailsPanel();
    if (page === "edit") editing.discard();
    show("overview");
  }

  function backOnEscape(event: KeyboardEvent) {
    if (event.key !== "Escape" || event.defaultPrevented || event.nativeEvent.isComposing) return;
    // React also brings the keys of dialogs that the page has opened; they stand elsewhere in the document.
    if (!event.currentTarget.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopPropagation();
    back();
  }

  function content() {
    if (page === "overview") return <Overview onOpen={show} />;
    if (page === "edit") return <EditProfile editing={editing} onCancel={back} />;
    const subject = settingsNavItems.find((item) => item.page === page);
    return subject && <subject.Page />;
  }

  const title = settingsPageTitles[page];
  return (
    <div
      ref={pane}
      role="group"
      className="settingsPane scrolls"
      aria-label={title}
      tabIndex={-1}
      onKeyDown={backOnEscape}
    >
      <header className="paneBar">
        <IconButton
          icon={ArrowLeftGlyph}
          label={page === "overview" ? "Назад к чату" : "Назад к профилю"}
          disabled={isHeld}
          onClick={back}
        />
        <h2 tabIndex={-1}>{title}</h2>
        {page === "overview" && (
          <Button size="small" aria-label={settingsPageTitles.edit} data-opens="edit" onClick={() => show("edit")}>
            Править
          </Button>
        )}
      </header>
      <div key={page} className={page === "overview" ? "profileGrid" : "settingsColumn"}>
        {content()}
      </div>
    </div>
  );
}

/** A page opens at its top with the focus on its title; the overview returns as it was left. */
function usePageChange() {
  const opening = useSlice(navigation, (place) => place.detailsPanel);
  const [reached, setReached] = useState({ page: "overview" as SettingsPage, opening });
  // "Профиль" in the rail leads back from each of the pages behind.
  const page = reached.opening === opening ? reached.page : "overview";
  const pane = useRef<HTMLDivElement>(null);
  const left = useRef({ scrollTop: 0, opened: "edit" });

  useLayoutEffect(() => {
    const { scrollTop, opened } = left.current;
    const isOverview = page === "overview";
    pane.current?.scrollTo({ top: isOverview ? scrollTop : 0 });
    const target = pane.current?.querySelector<HTMLElement>(isOverview ? `[data-opens="${opened}"]` : "h2");
    target?.focus({ preventScroll: true });
  }, [page]);

  function show(next: SettingsPage) {
    if (page === "overview") left.current = { scrollTop: pane.current?.scrollTop ?? 0, opened: next };
    setReached({ page: next, opening });
  }

  return { page, pane, show };
}

/** Loaded with the overview, which shows how long they are. */
function useAccountLists() {
  const app = useApp();
  const accessToken = useSlice(sessionState, ({ session }) => session?.accessToken);
  useEffect(() => {
    if (!accessToken) return;
    void app.do.settings.loadDevices();
    void app.do.settings.loadOAuthConnections();
  }, [app, accessToken]);
}
