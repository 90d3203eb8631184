import { type FormEvent, useEffect, useState } from "react";
import { useStore } from "zustand";
import { classNames } from "../../look/classNames.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Field, TextField } from "../../look/controls/Field.tsx";
import { AlertGlyph, CheckGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { RoomConferenceControls } from "../app/RoomConferenceControls.tsx";
import { RoomPage } from "../app/RoomPage.tsx";
import { TabletRemote } from "./TabletRemote.ts";
import "./tabletPage.css";

/** A page of its own, for a tablet that lies in a meeting room. Nobody is signed in there. */
export function RoomControllerTabletApp() {
  const [remote] = useState(() => new TabletRemote());
  const [offeredCode] = useState(() => new URLSearchParams(location.hash.slice(1)).get("code") ?? "");
  const { credential, isConfirmed, room, connected, busy, error } = useStore(remote.store);
  const awakenings = useAwakenings();
  useEffect(() => history.replaceState(null, "", location.pathname), []);
  useEffect(() => {
    if (!credential) return;
    const following = new AbortController();
    void remote.follow(credential, following.signal);
    return () => following.abort();
  }, [remote, credential, awakenings]);

  return (
    <RoomPage
      className="remoteScreen"
      badge="Велмо · Пульт"
      title={room?.name || "Переговорная"}
      corner={
        isConfirmed && (
          <p className={classNames("remoteLink", !connected && "remoteLink-lost")} role="status">
            {connected ? <CheckGlyph size="small" /> : <AlertGlyph size="small" />}
            {connected ? "Пульт подключён" : "Связь с переговорной потеряна. Управление недоступно."}
          </p>
        )
      }
    >
      <div className="roomNotices">{error && <Banner variant="danger">{error}</Banner>}</div>
      {!credential && <PairingForm remote={remote} offeredCode={offeredCode} busy={busy} />}
      {credential && !isConfirmed && (
        <section className="roomEnroll">
          <Spinner />
          <h2>Подтвердите планшет на ПК</h2>
          <p>Пока ПК не подтвердит связь, управление недоступно.</p>
          <Button size="large" onClick={() => remote.forget()}>
            Отменить
          </Button>
        </section>
      )}
      {isConfirmed && (
        <RoomConferenceControls
          state={room ?? {}}
          busy={busy || !connected}
          onAction={(action, input) => void remote.act(action, { ...input })}
        />
      )}
      <footer className="remoteFooter">
        {isConfirmed && (
          <Button variant="quiet" onClick={() => remote.forget()}>
            Забыть пульт на этом планшете
          </Button>
        )}
        <p>
          Пульт показывает только состояние и названия. Видео и звук конференции воспроизводятся на ПК переговорной.
        </p>
      </footer>
    </RoomPage>
  );
}

/** A tablet that has slept, or was out of reach, may hold a stream that died without a word. It has to listen anew. */
function useAwakenings(): number {
  const [count, setCount] = useState(0);
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const note = () => document.hidden || setCount((before) => before + 1);
    addEventListener("online", note, { signal });
    document.addEventListener("visibilitychange", note, { signal });
    return () => listening.abort();
  }, []);
  return count;
}

interface PairingFormProps {
  remote: TabletRemote;
  /** From the address that led here. */
  offeredCode: string;
  busy: boolean;
}

function PairingForm({ remote, offeredCode, busy }: PairingFormProps) {
  const [code, setCode] = useState(offeredCode);
  const [name, setName] = useState("Планшет переговорной");
  const isBlocked = busy || !code || !name;

  function pair(event: FormEvent) {
    event.preventDefault();
    if (!isBlocked) void remote.pair(code, name);
  }

  return (
    <form className="roomForm" onSubmit={pair}>
      <Field label="Код на экране ПК">
        {(control) => (
          <input
            {...control}
            className="input farCode"
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            maxLength={14}
            value={code}
            onChange={(event) => setCode(event.target.value.toUpperCase())}
          />
        )}
      </Field>
      <TextField
        label="Название планшета"
        maxLength={120}
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <Button type="submit" variant="primary" size="large" disabled={isBlocked}>
        Связать с переговорной
      </Button>
    </form>
  );
}
