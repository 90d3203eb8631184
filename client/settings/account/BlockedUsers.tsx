import { useEffect } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { RowsLoading } from "../page/RowsLoading.tsx";
import { SettingsSection } from "../page/SettingsSection.tsx";
import { Face } from "../../session/contacts/Face.tsx";
import { safetyState } from "../../session/safety/safetyState.ts";

export function BlockedUsers() {
  const { safety } = useApp().do;
  const blocks = useSlice(safetyState, (state) => state.blockedUsers);
  const error = useSlice(safetyState, (state) => state.blockedUsersError);
  const isEmpty = !error && blocks?.length === 0;
  // Another device may have changed the list.
  useEffect(() => void safety.reloadBlockedUsers(), [safety]);
  return (
    <SettingsSection title="Заблокированные пользователи" list={!isEmpty} hint={isEmpty ? "Список пуст." : undefined}>
      {error && <RetryBanner onRetry={() => void safety.reloadBlockedUsers()}>{error}</RetryBanner>}
      {!error && !blocks && <RowsLoading text="Загружаем список..." />}
      {blocks?.map(({ user }) => {
        const name = user.display_name || `Пользователь ${user.phone_last4 ?? ""}`.trim();
        return (
          <ListRow
            key={user.user_id}
            role="group"
            aria-label={name}
            start={<Face userId={user.user_id} name={name} />}
            title={name}
            end={
              <Button size="small" onClick={() => void safety.unblockUser(user.user_id)}>
                Разблокировать
              </Button>
            }
          />
        );
      })}
    </SettingsSection>
  );
}
