import { Button } from "../../look/controls/Button.tsx";
import { RefreshGlyph } from "../../look/icons/firstGlyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { describeUpdate, updater } from "./updater.ts";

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
