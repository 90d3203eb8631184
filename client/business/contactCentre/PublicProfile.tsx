/*
 * Edits whether a space is open to outsiders and the description they read. Fields show the draft
 * over the current space, and the children follow the switch at once, before anything is saved.
 * Saving sends the resolved values, applies the returned snapshot to the app and empties the
 * draft, after which the fields read from the space again.
 */
import { useState, type FormEvent, type ReactNode } from "react";
import { apiUpdateSpace } from "../../core/endpoints/spaces.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { FormRow } from "../../look/administration/FormRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { Banner } from "../../look/status/Banner.tsx";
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

/** Whether people outside the space can find it, and what they read there. */
export function PublicProfile({ facts, onOpen, children }: PublicProfileProps) {
  const { spaceId, space, busy } = facts;
  const app = useApp();
  const { saving, error, run } = useFormRequest("Не удалось сохранить публичный профиль");
  // Only what was touched, so that a colleague's save replaces nothing that is being typed.
  const [draft, setDraft] = useState<{ isPublic?: boolean; description?: string }>({});
  // The draft wins whenever it is defined, even as false or as an empty string. With a public
  // space and the switch turned off, draft.isPublic is false and the result is false; with || it
  // would spring back to true. The same holds for a description that has been cleared.
  const isPublic = draft.isPublic ?? space.public_service_enabled === true;
  const description = draft.description ?? space.description ?? "";

  function savePublicServiceProfile(event: FormEvent) {
    event.preventDefault();
    const login = currentLogin(app);
    if (!login) return;
    // The title goes along unchanged from the space, as this form does not edit it. The
    // description is sent even while its field is hidden, so switching the profile off does not
    // wipe the text.
    const profile = { title: space.title, description: description.trim(), public_service_enabled: isPublic };
    void run(async () => {
      const snapshot = await withSpaceSnapshotCapture(app, () => apiUpdateSpace(login.accessToken, spaceId, profile));
      // If the login changed during the request, the answer belongs to the earlier session and
      // must not be written into the state of the present one.
      if (!login.isCurrent()) return;
      app.resource(spaceFetches).changes++;
      applySpaceSnapshot(app, snapshot);
      // Comes after the snapshot has been applied, because with an empty draft the fields fall
      // back to the space. A request that rejects never gets here, so the edits survive for
      // another try.
      setDraft({});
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
            onChange={(checked) => setDraft({ ...draft, isPublic: checked })}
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
                  onChange={({ target }) => setDraft({ ...draft, description: target.value })}
                />
              )}
            </FormRow>
          )}
          {error && <Banner variant="danger">{error}</Banner>}
          <div className="buttonRow buttonRow-end">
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
