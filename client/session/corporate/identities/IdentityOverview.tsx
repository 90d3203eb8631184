import { useStore } from "zustand";
import { Button } from "../../../look/controls/Button.tsx";
import { BuildingGlyph, CheckGlyph, RefreshGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import { HandshakePanel, HandshakeProgress } from "../../handshake/HandshakePanel.tsx";
import type { SsoIdentity } from "../client/ssoAccount.ts";
import type { SsoProvider } from "../client/ssoDiscovery.ts";
import { type IdentityList, isBlocked } from "./identityList.ts";
import "../signOn/SsoProviderList.css";

interface IdentityOverviewProps {
  list: IdentityList;
  providers: SsoProvider[];
  onSignInAgain(): void;
}

const AMBIGUOUS = "У нескольких учётных записей одинаковое название. Для отключения обратитесь к администратору.";

/** The linked identities, or the question before one of them is unlinked. */
export function IdentityOverview(props: IdentityOverviewProps) {
  const { list, providers } = props;
  const { chosen, unlinking, loading } = useStore(list.store);
  return (
    <HandshakePanel
      label="Отключение корпоративного входа"
      heading="Отключить корпоративный вход?"
      open={chosen !== null}
      step={chosen?.id ?? ""}
      busy={unlinking || loading}
      entry={<LinkedIdentities {...props} />}
    >
      <div className="ssoRows">{chosen && <ListRow icon={BuildingGlyph} title={nameOf(chosen, providers)} />}</div>
      <p>
        Вход через эту учётную запись станет недоступен. Все связанные с ней сессии завершатся, в том числе на этом
        устройстве, если вы вошли через неё.
      </p>
      <p className="handshakeHint">
        Аккаунт и чаты сохранятся. Нужен другой доступный способ входа и вход по телефону, Authenticator или через
        компанию не более пяти минут назад. Вход по QR-коду не подходит.
      </p>
      {unlinking && <HandshakeProgress>Отключаем корпоративный вход…</HandshakeProgress>}
      <div className="handshakeActions">
        <Button
          variant="dangerSolid"
          aria-label="Подтвердить отключение"
          disabled={unlinking}
          onClick={list.unlinkChosen}
        >
          Отключить вход
        </Button>
        <Button variant="quiet" disabled={unlinking} onClick={() => list.choose(null)}>
          Отмена
        </Button>
      </div>
    </HandshakePanel>
  );
}

function LinkedIdentities({ list, providers, onSignInAgain }: IdentityOverviewProps) {
  const state = useStore(list.store);
  const { identities, loading, error, notice, sessionUnavailable } = state;
  const rows = identities.map((identity) => ({ identity, name: nameOf(identity, providers) }));
  const isAmbiguous = (name: string) => rows.filter((row) => row.name === name).length > 1;

  return (
    <>
      <header className="identitiesHeader">
        <h3 className="handshakeHeading" tabIndex={-1}>
          Корпоративный вход
        </h3>
        <p className="handshakeText">
          Подключите рабочую учётную запись, чтобы входить в этот аккаунт через вашу организацию.
        </p>
      </header>
      {rows.length > 0 && (
        <div className="ssoRows">
          {rows.map(({ identity, name }) => (
            <ListRow
              key={identity.id}
              icon={BuildingGlyph}
              title={name}
              subtitle={isAmbiguous(name) ? `Подключено. ${AMBIGUOUS}` : "Подключено"}
              end={
                <Button
                  variant="danger"
                  size="small"
                  aria-label={`Отключить ${name}`}
                  disabled={isBlocked(state) || isAmbiguous(name)}
                  onClick={() => list.choose(identity)}
                >
                  Отключить
                </Button>
              }
            />
          ))}
        </div>
      )}
      {!loading && !error && rows.length === 0 && (
        <p className="handshakeProgress">Рабочая учётная запись пока не подключена.</p>
      )}
      {notice && <Banner icon={CheckGlyph}>{notice}</Banner>}
      {loading && <HandshakeProgress>Проверяем способы входа…</HandshakeProgress>}
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="identitiesTools">
        {sessionUnavailable && (
          <Button variant="primary" size="small" onClick={onSignInAgain}>
            Войти заново
          </Button>
        )}
        <Button variant="quiet" size="small" icon={RefreshGlyph} disabled={loading} onClick={list.refresh}>
          Обновить способы входа
        </Button>
      </div>
    </>
  );
}

function nameOf(identity: SsoIdentity, providers: SsoProvider[]): string {
  return providers.find(({ id }) => id === identity.provider_id)?.display_name ?? "Корпоративная учётная запись";
}
