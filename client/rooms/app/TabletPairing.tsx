/*
 * Draws a folding panel that asks the host for a pairing code and lists the tablets, each with
 * buttons to confirm or revoke it. A periodic task reads the list, and the time of its last
 * reading also decides whether the code is still shown. A failed button press is reported through
 * the shared computer, while a failed reading passes silently.
 */
import { useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { RoomController } from "../../../shared/rooms/roomRecords.ts";
import { desktopBridgePublicAppUrl } from "../../core/desktop/bridge.ts";
import { type PeriodicTask, startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ChevronDownGlyph, TabletGlyph } from "../../look/icons/glyphs.ts";
import type { RoomComputer } from "./RoomComputer.ts";
import { roomBridgeRequest } from "./roomHost.ts";

/**
 * Also bounds how exactly a code disappears: with readings at 12:00:00 and 12:00:03, a code that
 * ends at 12:00:01 is hidden at the second.
 */
const LIST_PAUSE_MS = 3000;

/** Which tablets steer the room. A new one shows a code, and is let in here. */
export function TabletPairing({ computer }: { computer: RoomComputer }) {
  const busy = useStore(computer.store, (state) => state.busy);
  const controllers = useControllers();
  const [pairing, setPairing] = useState<{ code: string; expires_at: string } | null>(null);
  // The list is read every few seconds, and each reading draws this anew.
  const isValid = pairing !== null && Date.parse(pairing.expires_at) > controllers.readAt;

  // A refusal leaves the earlier code in place, since only a successful reply replaces it.
  async function showCode() {
    await roomBridgeRequest("pair").then(setPairing, (error: unknown) => computer.fail(error));
  }
  // One request serves both buttons: without revoke it confirms the tablet, with true it withdraws
  // the access. The list is read again at once, so the change does not wait for the next round.
  function answer(id: string, revoke?: true) {
    roomBridgeRequest("confirm-controller", { id, revoke }).then(controllers.reread, (error: unknown) =>
      computer.fail(error),
    );
  }

  return (
    <details className="roomTablet">
      <summary>
        <TabletGlyph />
        Пульт на планшете
        <ChevronDownGlyph size="small" />
      </summary>
      <p>
        Откройте <strong>{desktopBridgePublicAppUrl()}/room-controller</strong> в браузере планшета и введите код.
      </p>
      <Button disabled={busy} onClick={() => void showCode()}>
        Показать код подключения
      </Button>
      {isValid && <p className="farCode">{pairing.code}</p>}
      {controllers.list.length > 0 && (
        <ul>
          {controllers.list.map(({ id, name, confirmed }) => (
            <li key={id}>
              <span>
                <strong>{name}</strong> · {confirmed ? "подключён" : "ожидает подтверждения на ПК"}
              </span>
              {!confirmed && (
                <Button variant="primary" onClick={() => answer(id)}>
                  Подтвердить этот планшет
                </Button>
              )}
              <Button variant="danger" onClick={() => answer(id, true)}>
                Отозвать доступ
              </Button>
            </li>
          ))}
        </ul>
      )}
    </details>
  );
}

function useControllers() {
  // Until the first reading readAt is 0, earlier than any real expiry, so a code received before
  // it is shown.
  const [state, setState] = useState({ list: [] as readonly RoomController[], readAt: 0 });
  // The task is made inside the effect, and the ref lets reread reach it from outside. Before the
  // effect has run, reread does nothing.
  const reading = useRef<PeriodicTask>(null);
  useEffect(() => {
    const task = startPeriodicTask(async (signal) => {
      // While the server cannot be reached, the last list stays.
      const reply = await roomBridgeRequest("controllers").catch(() => null);
      // A reply that comes after the task was stopped is dropped. The time moves on even when the
      // reading failed, so a code still expires while the server is out of reach.
      if (!signal.aborted) setState(({ list }) => ({ list: reply?.controllers ?? list, readAt: Date.now() }));
    }, LIST_PAUSE_MS);
    reading.current = task;
    return () => task.stop();
  }, []);
  return { ...state, reread: () => reading.current?.trigger() };
}
