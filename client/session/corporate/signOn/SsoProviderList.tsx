import { type SyntheticEvent, useState } from "react";
import { Button } from "../../../look/controls/Button.tsx";
import { TextField } from "../../../look/controls/Field.tsx";
import { ArrowUpRightGlyph, BuildingGlyph, ChevronDownGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { ListRow } from "../../../look/surfaces/ListRow.tsx";
import type { SsoClient } from "../client/ssoClient.ts";
import { useSsoProviderLookup } from "./useSsoProviderLookup.ts";
import "../../servers/servers.css";
import "./SsoProviderList.css";

interface SsoProviderListProps {
  client: SsoClient;
  disabled?: boolean;
  onChoose(providerId: string): void;
}

export function SsoProviderList({ client, disabled, onChoose }: SsoProviderListProps) {
  const finder = useSsoProviderLookup(client);
  const [finding, setFinding] = useState(false);

  function toggleFinder() {
    finder.changeEmail("");
    setFinding(!finding);
  }

  return (
    <>
      {client.purpose === "login" && (
        <button
          type="button"
          className="serverToggle"
          aria-expanded={finding}
          disabled={disabled}
          onClick={toggleFinder}
        >
          Найти компанию по email
          <ChevronDownGlyph size="tiny" />
        </button>
      )}
      {finding && <CompanyFinder finder={finder} disabled={disabled} />}
      <div className="ssoRows">
        {finder.providers.map(({ id, display_name }) => (
          <ListRow
            key={id}
            icon={BuildingGlyph}
            title={display_name}
            subtitle={finder.suggested?.includes(id) && "Подходит по домену email"}
            end={<ArrowUpRightGlyph size="small" />}
            disabled={disabled}
            onClick={() => onChoose(id)}
          />
        ))}
      </div>
    </>
  );
}

function CompanyFinder({ finder, disabled }: { finder: ReturnType<typeof useSsoProviderLookup>; disabled?: boolean }) {
  const { email, busy, error, suggested, retrySeconds } = finder;

  function submit(event: SyntheticEvent) {
    event.preventDefault();
    void finder.lookup();
  }

  return (
    <form className="handshakeForm" noValidate onSubmit={submit}>
      <TextField
        label="Рабочий email"
        hint="Отправим email только выбранному серверу, чтобы подсказать способ входа. Можно сразу выбрать организацию ниже."
        inputMode="email"
        maxLength={320}
        autoComplete="off"
        autoCapitalize="none"
        spellCheck={false}
        autoFocus
        disabled={disabled}
        value={email}
        onChange={(event) => finder.changeEmail(event.target.value)}
      />
      <Button type="submit" busy={busy} disabled={disabled || retrySeconds > 0 || !email.trim()}>
        {busy ? "Ищем компанию…" : retrySeconds > 0 ? `Повторить через ${retrySeconds} с` : "Найти способ входа"}
      </Button>
      {error && <Banner variant="danger">{error}</Banner>}
      {suggested && (
        <p className="handshakeHint" role="status">
          {suggested.length > 0
            ? "Подходящие способы входа показаны первыми. Выберите организацию."
            : "Для этого домена нет подсказки. Выберите организацию из списка."}
        </p>
      )}
    </form>
  );
}
