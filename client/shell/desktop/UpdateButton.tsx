/*
 * Shows one button for the progress of an app update, from found to installing. describeUpdate
 * turns the updater's state into a label and a readiness flag, and the component hides the button
 * when there is nothing to tell. Once installation starts, its own label takes over and the button
 * is disabled against a second press.
 */
import type { UpdaterState } from "../../../shared/desktop/bridge.ts";
import { Button } from "../../look/controls/Button.tsx";
import { RefreshGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { updater } from "./updater.ts";

export function UpdateButton() {
  const app = useApp();
  const { updaterState, updateInstallStarting } = useSlice(updater, (state) => state);
  const update = describeUpdate(updaterState);
  if (!update) return null;
  return (
    <Button
      className="sidebarUpdate"
      icon={RefreshGlyph}
      disabled={!update.ready || updateInstallStarting}
      onClick={() => void app.do.desktop.installUpdate()}
    >
      {updateInstallStarting ? "Устанавливаем..." : update.label}
    </Button>
  );
}

/** What the update button says and whether it can be pressed; null while there is no update. */
function describeUpdate(state: UpdaterState | null): { label: string; ready: boolean } | null {
  if (!state) return null;
  const version = state.version.trim();
  // Checked first, so readiness to restart wins over whatever the status says.
  if (state.readyToRestart || state.status === "downloaded") {
    return { label: version ? `Обновить до ${version}` : "Установить обновление", ready: true };
  }
  if (state.status === "downloading") {
    // "|| 0" turns NaN into 0, and the bounds hold the rest: 104.6 rounds to 105 and shows 100, -3
    // shows 0.
    const percent = Math.min(Math.max(Math.round(state.downloadPercent) || 0, 0), 100);
    return { label: `Скачиваем ${percent}%`, ready: false };
  }
  // An update that is found but not yet downloaded is announced on a disabled button; other
  // statuses hide it.
  if (state.status !== "available") return null;
  return { label: version ? `Доступна версия ${version}` : "Доступно обновление", ready: false };
}
