/*
 * Draws the screens that replace the room's controls while the computer cannot serve as a room:
 * not registered, revoked, or with unreadable settings. The buttons only call the shared
 * RoomComputer, and none of these screens keeps a state of its own. They give way to another when
 * a later snapshot makes the page choose differently.
 */
import { useStore } from "zustand";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import { Button } from "../../look/controls/Button.tsx";
import type { RoomComputer } from "./RoomComputer.ts";
import { describeRoomError } from "./roomErrorTexts.ts";

interface RegistrationProps {
  computer: RoomComputer;
}

const EXIT_TEXT = "Вернуться к личному режиму";

/** Until an administrator has entered the code that stands here, this computer is no room. */
export function RegistrationForm({ computer, snapshot }: RegistrationProps & { snapshot: RoomSnapshot }) {
  // Holds back only the request for a code. The exit stays usable while another action is running.
  const busy = useStore(computer.store, (state) => state.busy);
  // An expired code is dropped even if the snapshot still carries it, which brings back the button
  // that asks for a new one.
  const code = snapshot.enrollmentState === "expired" ? undefined : snapshot.enrollment?.code;
  return (
    <section className="roomEnroll">
      <h2>Зарегистрировать этот ПК</h2>
      <p>
        Получите код и попросите администратора выбрать переговорную в настройках пространства. Личный аккаунт на ПК не
        требуется.
      </p>
      {code ? (
        <>
          <p className="farCode">{code}</p>
          <p role="status">Код действует пять минут. Ожидаем подтверждения администратора.</p>
        </>
      ) : (
        <Button variant="primary" size="large" disabled={busy} onClick={() => void computer.act("enroll")}>
          Получить код регистрации
        </Button>
      )}
      <Button variant="quiet" onClick={() => void computer.act("exit-unenrolled")}>
        {EXIT_TEXT}
      </Button>
    </section>
  );
}

/**
 * Has no exit to the personal mode. That button stands on the registration form, which the page
 * shows once the snapshot no longer says the computer is enrolled.
 */
export function RevokedNotice({ computer }: RegistrationProps) {
  const busy = useStore(computer.store, (state) => state.busy);
  return (
    <section className="roomEnroll">
      <h2>Регистрация этого ПК отозвана</h2>
      <p>
        Администратор удалил регистрацию или заменил ПК. Сброс удалит локальные настройки подключения; затем можно
        зарегистрировать ПК заново или вернуться к личному режиму.
      </p>
      <Button variant="primary" size="large" disabled={busy} onClick={() => void computer.act("reset-revoked")}>
        Сбросить регистрацию этого ПК
      </Button>
    </section>
  );
}

/** With settings that cannot be read the computer is of no use as a room, so the way out stays open. */
export function StorageNotice({ computer, code }: RegistrationProps & { code: string }) {
  // Keeps the exit from being sent twice while the first one is still running.
  const busy = useStore(computer.store, (state) => state.busy);
  return (
    <section className="roomEnroll">
      <h2>{describeRoomError(code)}</h2>
      <Button size="large" disabled={busy} onClick={() => void computer.act("exit-unenrolled")}>
        {EXIT_TEXT}
      </Button>
    </section>
  );
}
