import { AvatarWithPresenceDot } from "../../core/avatars/AvatarWithPresenceDot.tsx";
import { BookmarkGlyph, ChevronRightGlyph } from "../../look/icons/glyphs.ts";
import { Card } from "../../look/surfaces/Card.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useOwnPresence } from "../../session/availability/ownStatus.ts";
import { StatusRow } from "../../session/availability/StatusRow.tsx";
import { maskedPhoneHint } from "../../session/corporate/phoneAttachment.ts";
import { normalizeAppearance } from "../../session/record/deviceLookRules.ts";
import { sessionState } from "../../session/sessionState.ts";
import { connectionList } from "../connections/connectionList.ts";
import { isRevoked } from "../connections/connectionTexts.ts";
import { deviceList } from "../devices/deviceList.ts";
import { settingsNavItems, type SettingsPage, settingsPageTitles } from "../page/settingsPages.ts";
import { useOwnIdentity } from "../../session/useOwnIdentity.ts";
import "./profile.css";

const APPEARANCE_SUMMARIES = { system: "Авто", light: "Светлая", dark: "Тёмная" };

export function Overview({ onOpen }: { onOpen: (page: SettingsPage) => void }) {
  const app = useApp();
  const { displayName, photoSrc } = useOwnIdentity();
  const phoneHint = useSlice(sessionState, ({ session }) => session && maskedPhoneHint(session.user, "Номер •••"));
  const presence = useOwnPresence();
  const summaries = useSummaries();
  return (
    <>
      <section className="profileCard canvas" aria-label="Личные данные">
        <AvatarWithPresenceDot title={displayName} src={photoSrc} status={presence} />
        <h3>{displayName}</h3>
        <p>{phoneHint || "Профиль Велмо"}</p>
      </section>
      <Card list>
        <StatusRow />
        <ListRow
          icon={BookmarkGlyph}
          title="Избранное"
          subtitle="Сообщения для себя"
          end={<ChevronRightGlyph size="small" />}
          onClick={() => void app.do.opening.openSavedMessages()}
        />
      </Card>
      <nav className="card listCard" aria-label="Настройки профиля">
        <h3 className="cardTitle">Настройки</h3>
        {settingsNavItems.map(({ page, icon }) => (
          <ListRow
            key={page}
            data-opens={page}
            icon={icon}
            title={settingsPageTitles[page]}
            end={
              <>
                {summaries[page]}
                <ChevronRightGlyph size="small" />
              </>
            }
            onClick={() => onOpen(page)}
          />
        ))}
      </nav>
    </>
  );
}

/** What stands at the end of a menu row. A list that has failed shows no count. */
function useSummaries(): Partial<Record<SettingsPage, string | number>> {
  const appearance = useSlice(sessionState, ({ session }) => normalizeAppearance(session?.currentDevice?.appearance));
  return {
    appearance: APPEARANCE_SUMMARIES[appearance],
    devices: useSlice(deviceList, ({ items, error }) => (error ? undefined : items?.length)),
    connections: useSlice(connectionList, ({ items, error }) =>
      error ? undefined : items?.filter((connection) => !isRevoked(connection)).length,
    ),
  };
}
