import { useState } from "react";
import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { IconButton } from "../../../look/controls/IconButton.tsx";
import { HelpGlyph } from "../../../look/icons/glyphs.ts";

const HelpDialog = lazyMenu(
  async () => (await import("./CallSupportDialog.tsx")).CallSupportDialog,
  "Не удалось открыть окно",
);

export function CallHelpButton() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <IconButton icon={HelpGlyph} label="Помощь со звонками" aria-haspopup="dialog" onClick={() => setIsOpen(true)} />
      {isOpen && <HelpDialog onClose={() => setIsOpen(false)} />}
    </>
  );
}
