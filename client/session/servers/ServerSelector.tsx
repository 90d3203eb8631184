import { type KeyboardEvent, useRef, useState } from "react";
import type { ServerRecord, ServerSelectionState } from "../../../shared/desktop/bridge.ts";
import { desktopBridge } from "../../core/desktop/bridge.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError, TextField } from "../../look/controls/Field.tsx";
import { ChevronDownGlyph, ServerGlyph } from "../../look/icons/glyphs.ts";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import "./servers.css";

interface ServerSelectorProps {
  servers?: ServerSelectionState;
  mayChange: boolean;
  editing: boolean;
  onEditingChange(editing: boolean): void;
}

/** Lets the desktop app move to an organisation's own server. The host checks the address, and restarts the app on it. */
export function ServerSelector({ servers, mayChange, editing, onEditingChange }: ServerSelectorProps) {
  const [address, setAddress] = useState("");
  const [probed, setProbed] = useState<ServerRecord | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const toggle = useRef<HTMLButtonElement>(null);
  const bridge = desktopBridge();
  if (!bridge || !servers) return null;

  function changeAddress(text: string) {
    setAddress(text);
    setProbed(null);
    setError("");
  }

  function close() {
    if (busy) return;
    onEditingChange(false);
    toggle.current?.focus();
  }

  const probe = async (text: string) => {
    if (busy || !text.trim()) return;
    changeAddress(text);
    setBusy(true);
    try {
      setProbed(await bridge.probeServer(text));
    } catch (failure) {
      setError(stripIpcErrorPrefix(failure, "Не удалось проверить сервер."));
    }
    setBusy(false);
  };

  // After a success the app restarts, so the selector stays busy.
  const select = async (server: ServerRecord | null) => {
    setBusy(true);
    setError("");
    try {
      await bridge.selectServer(server);
    } catch (failure) {
      setError(stripIpcErrorPrefix(failure, "Не удалось сменить сервер."));
      setBusy(false);
    }
  };

  function probeOnEnter(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (!probed) void probe(address);
  }

  return (
    <div className="serverSelector" onKeyDown={(event) => editing && event.key === "Escape" && close()}>
      <button
        ref={toggle}
        className="serverToggle fullTarget"
        type="button"
        aria-expanded={editing}
        disabled={!mayChange}
        onClick={() => (editing ? close() : onEditingChange(true))}
      >
        Корпоративный сервер
        <ChevronDownGlyph size="tiny" />
      </button>
      {editing && mayChange && (
        <section className="serverEditor" aria-label="Выбор сервера" aria-busy={busy}>
          <TextField
            label="Адрес сервера"
            hint="Адрес сервера вашей организации. Для подключения может понадобиться VPN."
            placeholder="velmo.company.example"
            inputMode="url"
            autoCapitalize="none"
            autoComplete="off"
            spellCheck={false}
            autoFocus
            readOnly={busy}
            aria-invalid={error !== ""}
            value={address}
            onChange={(event) => changeAddress(event.target.value)}
            onKeyDown={probeOnEnter}
          />
          {error && <FieldError>{error}</FieldError>}
          {probed ? (
            <>
              <div className="serverFound" role="status">
                <strong>{probed.displayName}</strong>
                <code>{probed.origin}</code>
                <small>Аккаунт и данные на этом сервере отдельные. Подтвердите адрес у администратора.</small>
              </div>
              <Button variant="primary" size="large" busy={busy} onClick={() => select(probed)}>
                {busy ? "Подключаем…" : "Использовать этот сервер"}
              </Button>
            </>
          ) : (
            <>
              <Button
                variant="primary"
                size="large"
                busy={busy}
                disabled={!address.trim()}
                onClick={() => probe(address)}
              >
                {busy ? "Проверяем…" : "Проверить сервер"}
              </Button>
              <RememberedServers servers={servers.remembered} disabled={busy} onChoose={probe} />
            </>
          )}
          <div className="serverActions">
            {servers.active && (
              <Button variant="quiet" disabled={busy} onClick={() => select(null)}>
                Вернуться на основной сервер
              </Button>
            )}
            <Button variant="quiet" disabled={busy} onClick={close}>
              Отмена
            </Button>
          </div>
        </section>
      )}
    </div>
  );
}

function RememberedServers(props: { servers: ServerRecord[]; disabled: boolean; onChoose(origin: string): void }) {
  if (props.servers.length === 0) return null;
  return (
    <div className="serverRemembered">
      <p>Недавние серверы</p>
      {props.servers.map(({ origin, instanceId, displayName }) => (
        <ListRow
          key={`${origin}/${instanceId}`}
          icon={ServerGlyph}
          title={displayName}
          subtitle={origin}
          disabled={props.disabled}
          onClick={() => props.onChoose(origin)}
        />
      ))}
    </div>
  );
}

/** A failure of the host arrives with the name of its channel in front. */
function stripIpcErrorPrefix(error: unknown, fallback: string): string {
  const message = error instanceof Error ? error.message : "";
  return describeFailure(message.replace(/^Error invoking remote method '[^']*': (\w*Error: )?/, ""), fallback);
}
