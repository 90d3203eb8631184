import { Button } from "../../look/controls/Button.tsx";
import { ArrowUpRightGlyph, SignOutGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { SsoIdentitySettings } from "../../session/corporate/identities/SsoIdentitySettings.tsx";
import { BlockedUsers } from "./BlockedUsers.tsx";
import { SettingsSection } from "../page/SettingsSection.tsx";
import { accountDeletionUrl } from "./accountDeletionUrl.ts";

export function AccountPage() {
  const app = useApp();
  const busy = useSlice(statusLine, (line) => line.busy);
  return (
    <>
      <SsoIdentitySettings />
      <BlockedUsers />
      <SettingsSection title="Аккаунт" hint="Управление текущей сессией и аккаунтом.">
        <div className="settingsActions">
          <Button
            variant="danger"
            icon={SignOutGlyph}
            disabled={busy}
            onClick={() => void app.do.leaving.leaveAccount()}
          >
            Выйти
          </Button>
          <a className="button button-quiet" href={accountDeletionUrl()} target="_blank" rel="noreferrer">
            Удалить аккаунт
            <ArrowUpRightGlyph />
          </a>
        </div>
      </SettingsSection>
    </>
  );
}
