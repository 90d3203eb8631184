import type { FormEvent, ReactNode } from "react";
import { apiGetSpace, apiUpdateSpace } from "../../core/endpoints/spaces.ts";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { RivalEdit } from "../../frame/forms/RivalEdit.tsx";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import { UnsavedMark } from "../../frame/forms/UnsavedMark.tsx";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { FormRow } from "../../look/administration/FormRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { Space } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";
import { applySpaceSnapshot, spaceFetches, withSpaceSnapshotCapture } from "../../spaces/spaceSnapshot.ts";

interface PublicProfileProps {
  facts: SpaceFacts;
  onOpen(): void;
  /** Shown while the profile is to be public. */
  children: ReactNode;
}

function storedProfile({ public_service_enabled, description = "" }: Space) {
  return { isPublic: public_service_enabled === true, description };
}

/** Whether people outside the space can find it, and what they read there. */
export function PublicProfile({ facts, onOpen, children }: PublicProfileProps) {
  const { spaceId, space, busy } = facts;
  const app = useApp();
  const stored = storedProfile(space);
  const draft = useOldTyped(`publicProfile:${spaceId}`, stored);
  const { saving, error, run } = useFormRequest("Не удалось сохранить публичный профиль", draft);
  const { isPublic, description } = { ...stored, ...draft.typed };

  function savePublicServiceProfile(event: FormEvent) {
    event.preventDefault();
    const login = currentLogin(app);
    if (!login) return;
    const { typed } = draft;
    if (Object.keys(typed).length === 0) return draft.forget();
    // Nothing else: a colleague may have changed that a moment ago.
    const profile = { description: typed.description?.trim(), public_service_enabled: typed.isPublic };
    void run(async () => {
      const snapshot = await withSpaceSnapshotCapture(app, async () => {
        const now = await apiGetSpace(login.accessToken, spaceId);
        // The form has to show a colleague's save first.
        if (!savedMeanwhile(stored, typed, storedProfile(now.space))) return now;
        const saved = await apiUpdateSpace(login.accessToken, spaceId, profile);
        draft.forget();
        return saved;
      });
      if (!login.isCurrent()) return;
      app.resource(spaceFetches).changes++;
      applySpaceSnapshot(app, snapshot);
    });
  }

  return (
    <>
      <PageSection
        title="Публичный профиль в Велмо"
        hint="Страница пространства для внешних пользователей. Пользователи смогут найти страницу по ее названию в поиске"
      >
        <form className="card formCard" aria-label="Публичный профиль" onSubmit={savePublicServiceProfile}>
          <Switch
            label="Доступен внешним пользователям"
            checked={isPublic}
            disabled={saving}
            onChange={(checked) => draft.type({ isPublic: checked })}
          />
          {isPublic && (
            <FormRow label="Описание для внешних пользователей">
              {(control) => (
                <textarea
                  {...control}
                  className="input profileText"
                  rows={2}
                  placeholder="Коротко опишите, куда человек попал и с какими вопросами сюда обращаться"
                  value={description}
                  disabled={saving}
                  onChange={({ target }) => draft.type({ description: target.value })}
                />
              )}
            </FormRow>
          )}
          <RivalEdit rival={draft.rival} />
          {error && <Banner variant="danger">{error}</Banner>}
          <div className="buttonRow buttonRow-end">
            <UnsavedMark isUnsaved={Object.keys(draft.typed).length > 0} />
            {isPublic && (
              <Button variant="quiet" disabled={busy || saving} onClick={() => onOpen()}>
                Открыть профиль
              </Button>
            )}
            <Button type="submit" busy={saving} disabled={busy}>
              Сохранить профиль
            </Button>
          </div>
        </form>
      </PageSection>
      {isPublic && children}
    </>
  );
}
