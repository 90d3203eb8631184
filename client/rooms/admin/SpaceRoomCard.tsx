import { type FormEvent, useId, useRef, useState } from "react";
import { useStore } from "zustand";
import { StatusPill } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { useFocusHeir } from "../../look/controls/useFocusHeir.ts";
import { ChevronDownGlyph, RoomGlyph } from "../../look/icons/glyphs.ts";
import type { SpaceRoom } from "../../records/meetingRoom.ts";
import type { SpaceRooms } from "./SpaceRooms.ts";

interface SpaceRoomCardProps {
  room: SpaceRoom;
  list: SpaceRooms;
}

type Question = "disable" | "unenroll" | "delete";
type CodeAction = "enroll" | "authorize-configuration";

const AVAILABILITY: { [Value in string]?: { label: string; state?: "active" | "waiting" | "error" } } = {
  available: { label: "Готова к подключению", state: "active" },
  busy: { label: "Занята", state: "active" },
  offline: { label: "ПК не в сети", state: "error" },
  disabled: { label: "Отключена" },
  unenrolled: { label: "Нужна регистрация ПК", state: "waiting" },
};

const QUESTIONS: Record<Question, { title: string; text: string; button: string }> = {
  disable: {
    title: "Отключить переговорную?",
    text: "Комната выйдет из конференции. Подключение будет недоступно, пока вы не включите её снова.",
    button: "Отключить",
  },
  unenroll: {
    title: "Отозвать регистрацию ПК?",
    text: "ПК и связанные планшеты потеряют доступ. Для подключения понадобится новая регистрация.",
    button: "Отозвать регистрацию",
  },
  delete: {
    title: "Удалить переговорную?",
    text: "Комната выйдет из конференции, а её ПК и планшеты потеряют доступ. Это действие нельзя отменить.",
    button: "Удалить",
  },
};

export function SpaceRoomCard({ room, list }: SpaceRoomCardProps) {
  const { id, name, enabled, availability, health_code: health, device_id: computer } = room;
  const busy = useStore(list.store, (state) => state.busy);
  const takesComputers = useStore(list.store, (state) => state.enabled);
  const [question, setQuestion] = useState<Question | null>(null);
  const summary = useRef<HTMLElement>(null);
  const focusHeir = useFocusHeir(summary);
  const { label, state } = AVAILABILITY[availability] ?? { label: "Состояние недоступно" };
  const hasTrouble = Boolean(health) && health !== "ok";
  return (
    <details
      className="card spaceRoom"
      aria-label={name}
      onToggle={(event) => event.currentTarget.open || setQuestion(null)}
      {...focusHeir}
    >
      <summary ref={summary}>
        <span className="listRowIcon">
          <RoomGlyph />
        </span>
        <span className="recordText">
          <strong>{name}</strong>
          <StatusPill bare state={hasTrouble ? "error" : state}>
            {label}
            {hasTrouble && " · Проверьте оборудование"}
          </StatusPill>
        </span>
        <span>Настроить</span>
        <ChevronDownGlyph size="small" />
      </summary>
      <RenameForm room={room} list={list} />
      <CodeForm room={room} list={list} />
      <div className="buttonRow">
        <Button
          disabled={busy || (!enabled && !takesComputers)}
          onClick={() => (enabled ? setQuestion("disable") : void list.act(id, "enable"))}
        >
          {enabled ? "Отключить комнату" : "Включить комнату"}
        </Button>
        {computer && (
          <Button variant="danger" disabled={busy} onClick={() => setQuestion("unenroll")}>
            Отозвать регистрацию ПК
          </Button>
        )}
        <Button variant="danger" disabled={busy} onClick={() => setQuestion("delete")}>
          Удалить комнату
        </Button>
      </div>
      {question && (
        <div className="spaceRoomQuestion" role="alert">
          <strong>{QUESTIONS[question].title}</strong>
          <p>{QUESTIONS[question].text}</p>
          <div className="buttonRow">
            <Button
              variant="dangerSolid"
              disabled={busy}
              onClick={() => void list.act(id, question).then((isDone) => isDone && setQuestion(null))}
            >
              {QUESTIONS[question].button}
            </Button>
            <Button variant="quiet" disabled={busy} onClick={() => setQuestion(null)}>
              Отмена
            </Button>
          </div>
        </div>
      )}
    </details>
  );
}

function RenameForm({ room: { id, name }, list }: SpaceRoomCardProps) {
  const busy = useStore(list.store, (state) => state.busy);
  const [draft, setDraft] = useState(name);
  const [known, setKnown] = useState(name);
  if (name !== known) {
    setKnown(name);
    setDraft(name);
  }
  const wanted = draft.trim();
  const isBlocked = busy || !wanted || wanted === name;

  function rename(event: FormEvent) {
    event.preventDefault();
    if (!isBlocked) void list.act(id, "rename", { name: wanted });
  }

  return (
    <form className="spaceRoomLine" onSubmit={rename}>
      <TextField
        label="Название"
        maxLength={120}
        disabled={busy}
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
      />
      <Button type="submit" disabled={isBlocked}>
        Сохранить название
      </Button>
    </form>
  );
}

/** The computer shows a code, and whoever enters it here says what it is good for. */
function CodeForm({ room: { id, device_id: computer }, list }: SpaceRoomCardProps) {
  const busy = useStore(list.store, (state) => state.busy);
  const takesComputers = useStore(list.store, (state) => state.enabled);
  const [chosen, setChosen] = useState<CodeAction | null>(null);
  // A registered computer usually shows the code for its equipment.
  const action = chosen ?? (computer ? "authorize-configuration" : "enroll");
  const [code, setCode] = useState("");
  const headingId = useId();
  const isOff = busy || !takesComputers;
  const isBlocked = isOff || !code.trim();

  async function confirm(event: FormEvent) {
    event.preventDefault();
    if (isBlocked || !(await list.act(id, action, { code: code.trim() }))) return;
    setCode("");
    setChosen(null);
  }

  return (
    <form className="spaceRoomCode" aria-labelledby={headingId} onSubmit={(event) => void confirm(event)}>
      <h4 id={headingId}>{computer ? "Управление ПК" : "Регистрация ПК"}</h4>
      <p>Откройте режим переговорной в настольной Велмо и введите код с экрана ПК.</p>
      <div className="spaceRoomLine">
        <SelectField
          label="Действие"
          disabled={isOff}
          value={action}
          onChange={(event) => {
            setChosen(event.target.value as CodeAction);
            setCode("");
          }}
        >
          <option value="enroll">{computer ? "Заменить ПК" : "Зарегистрировать ПК"}</option>
          <option value="authorize-configuration">Разрешить настройку оборудования</option>
        </SelectField>
        <TextField
          label="Код на экране ПК"
          className="spaceRoomCodeField"
          maxLength={20}
          autoComplete="off"
          autoCapitalize="characters"
          spellCheck={false}
          disabled={isOff}
          value={code}
          onChange={(event) => setCode(event.target.value.toUpperCase())}
        />
        <Button type="submit" disabled={isBlocked}>
          Подтвердить код
        </Button>
      </div>
      {action === "enroll" && computer && (
        <p>Замена отзовёт доступ прежнего ПК и связанных планшетов, остановив его участие в конференции.</p>
      )}
    </form>
  );
}
