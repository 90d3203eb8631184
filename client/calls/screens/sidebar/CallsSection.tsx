import { Button } from "../../../look/controls/Button.tsx";
import { PhoneGlyph } from "../../../look/icons/glyphs.ts";
import { EmptyState } from "../../../look/status/EmptyState.tsx";
import { useApp } from "../../../runtime/context.ts";

export function CallsSection() {
  const { selectSidebarFilter } = useApp().do.navigation;
  return (
    <EmptyState icon={PhoneGlyph} title="Позвоните коллеге" text="Откройте личный чат и нажмите на трубку вверху.">
      <Button onClick={() => selectSidebarFilter("dm")}>К личным чатам</Button>
    </EmptyState>
  );
}
