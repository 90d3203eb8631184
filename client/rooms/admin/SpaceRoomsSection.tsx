/*
 * Draws the administration page for the meeting rooms of one space: the list, a form for a new
 * room and the banners around them. The section makes one SpaceRooms, has it reread the list for
 * as long as the section is mounted, and renders from its store. The cards and the form are handed
 * that same object, so a change goes from a press to SpaceRooms, on to the server, and comes back
 * through the store. The store's `busy` is shared as well, so the form also waits while that
 * object is carrying out something else.
 */
import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { useFocusHeir } from "../../look/controls/useFocusHeir.ts";
import { ArrowLeftGlyph, PlusGlyph, RoomGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { useApp } from "../../runtime/context.ts";
import type { SpaceSectionProps } from "../../spaces/page/SpaceTab.ts";
import { SpaceRoomCard } from "./SpaceRoomCard.tsx";
import { SpaceRooms } from "./SpaceRooms.ts";
import "./spaceRooms.css";

export function SpaceRoomsSection({ spaceId, onBack }: SpaceSectionProps) {
  const app = useApp();
  // The initializer runs once per mount, so the store outlives rerenders. A different `spaceId`
  // takes effect only when the section is mounted anew.
  const [list] = useState(() => new SpaceRooms(app, spaceId));
  // `rooms` is null until the first reading has ended, which shows the spinner, while an empty
  // array shows the empty state. `enabled` starts as false, so the add button is absent until a
  // reading has said otherwise.
  const { rooms, enabled, actionError, loadError } = useStore(list.store);
  const [isAdding, setAdding] = useState(false);
  const addButton = useRef<HTMLButtonElement>(null);
  const focusHeir = useFocusHeir(addButton);
  // `watch` gives back its own stop function, which React calls as the cleanup, so the rereading
  // ends with the section.
  useEffect(() => list.watch(), [list]);

  // Used by the add button, by cancelling, by Escape and after a room was made. The form takes its
  // focused field away with it, so the focus is put on the add button explicitly.
  function closeForm() {
    setAdding(false);
    addButton.current?.focus();
  }

  return (
    <section className="spaceRooms" aria-label="Переговорные пространства" {...focusHeir}>
      <Button variant="quiet" icon={ArrowLeftGlyph} onClick={onBack}>
        К разделам пространства
      </Button>
      <PageSection
        title={
          <>
            Переговорные
            {rooms && rooms.length > 0 && <Badge variant="muted">{rooms.length}</Badge>}
          </>
        }
        hint="Комнаты с выделенным ПК для участия в конференциях."
        action={
          enabled && (
            <Button
              ref={addButton}
              icon={PlusGlyph}
              aria-expanded={isAdding}
              onClick={() => (isAdding ? closeForm() : setAdding(true))}
            >
              Добавить переговорную
            </Button>
          )
        }
      >
        {(actionError || loadError) && <Banner variant="danger">{actionError || loadError}</Banner>}
        {!rooms && (
          <p className="banner" role="status">
            <Spinner />
            Загружаем переговорные…
          </p>
        )}
        {rooms && !enabled && !loadError && (
          <Banner>Новые регистрации выключены на сервере. Доступ к существующим ПК можно отозвать.</Banner>
        )}
        {enabled && isAdding && <NewRoomForm list={list} onClose={closeForm} />}
        {rooms?.map((room) => (
          <SpaceRoomCard key={room.id} room={room} list={list} />
        ))}
        {rooms?.length === 0 && (
          <EmptyState
            icon={RoomGlyph}
            title="Добавьте первую переговорную"
            text="После создания зарегистрируйте ПК с настольной Велмо по коду с его экрана."
          />
        )}
        {rooms && <p className="spaceRoomsNote">Камера и микрофон включаются только после подтверждения в комнате.</p>}
      </PageSection>
    </section>
  );
}

function NewRoomForm({ list, onClose }: { list: SpaceRooms; onClose: () => void }) {
  const busy = useStore(list.store, (state) => state.busy);
  const [name, setName] = useState("");

  // `create` on the list also tells true when the room was made but the list could not be read
  // again, so the form closes then too. On false it stays open with the typed name, ready to be
  // sent again.
  async function create(event: FormEvent) {
    event.preventDefault();
    if (!busy && name.trim() && (await list.create(name.trim()))) onClose();
  }
  function handleKey(event: KeyboardEvent) {
    // While a room is being made Escape is left alone, so the form cannot vanish before the
    // outcome is known. Otherwise the key is used up here and does not reach handlers further out.
    if (event.key !== "Escape" || busy) return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  }

  return (
    <form
      className="card formCard"
      aria-label="Новая переговорная"
      onSubmit={(event) => void create(event)}
      onKeyDown={handleKey}
    >
      <TextField
        label="Название новой переговорной"
        placeholder="Например, Переговорная №1"
        maxLength={120}
        autoFocus
        disabled={busy}
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <div className="buttonRow buttonRow-end">
        <Button variant="quiet" disabled={busy} onClick={onClose}>
          Отмена
        </Button>
        <Button type="submit" variant="primary" busy={busy} disabled={!name.trim()}>
          {busy ? "Создаём…" : "Создать переговорную"}
        </Button>
      </div>
    </form>
  );
}
