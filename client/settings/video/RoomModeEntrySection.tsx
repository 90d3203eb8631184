/*
 * Offers to switch this computer to room mode through the desktop bridge. After mounting, the hook
 * asks the bridge for its capabilities, and the section stays empty until the answer allows it. A
 * press asks for confirmation, then sends the request to enter; a refusal appears as text below
 * the button.
 */
import { useEffect, useState } from "react";
import { ROOM_MODE_QUESTION } from "../../../shared/rooms/roomBridge.ts";
import { isRecord } from "../../../shared/untrusted.ts";
import { Button } from "../../look/controls/Button.tsx";
import { RoomGlyph } from "../../look/icons/glyphs.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { describeRoomError } from "../../rooms/app/roomErrorTexts.ts";
import { getDesktopRoomBridge } from "../../rooms/app/roomHost.ts";
import { useApp } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { SettingsSection } from "../page/SettingsSection.tsx";

/** Turns this computer into a meeting room, where the server has them. */
export function RoomModeEntrySection() {
  const app = useApp();
  const isOffered = useRoomModeOffer();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  // This return has to stay below the hooks, since React needs the same hooks in the same order
  // when the offer arrives later.
  if (!isOffered) return null;

  async function enter() {
    // A declined question ends here, before the busy state or an earlier error is touched.
    if (!(await askToConfirm({ ...ROOM_MODE_QUESTION, danger: true, signal: loginSignal(app) }))) return;
    setBusy(true);
    setError("");
    // A success restarts the application.
    await getDesktopRoomBridge()
      ?.request("enter")
      .catch((failure: unknown) => setError(describeRoomError(failure)));
    // Reached after a failure too, because the catch turns the rejection into text. Without it the
    // button would stay busy.
    setBusy(false);
  }

  return (
    <SettingsSection
      title="Переговорная"
      hint="Отдельный профиль для камеры, микрофона и экрана комнаты. Текущий личный вход на этом ПК будет завершён."
    >
      <Button icon={RoomGlyph} busy={busy} onClick={() => void enter()}>
        Настроить этот ПК как переговорную
      </Button>
      {error && <Banner variant="danger">{error}</Banner>}
    </SettingsSection>
  );
}

function useRoomModeOffer(): boolean {
  const [isOffered, setOffered] = useState(false);
  useEffect(() => {
    // Lets an answer that arrives after unmounting be ignored.
    let isOpen = true;
    const room = getDesktopRoomBridge();
    // Without a bridge, or when room mode is already active, nothing is requested and the offer
    // stays false.
    if (!room || room.active) return;
    // The reply is checked as unknown data: an enabled field of "true" as a string, or 1, does not
    // count.
    room.request("capabilities").then(
      (reply) => isOpen && setOffered(isRecord(reply) && reply.enabled === true),
      // It stays away.
      () => undefined,
    );
    return () => void (isOpen = false);
  }, []);
  return isOffered;
}
