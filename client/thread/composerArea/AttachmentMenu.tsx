import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import { attachmentCommands } from "./attachmentCommands.ts";
import type { ComposerPanelProps } from "./composerFacts.ts";

export function AttachmentMenu({ facts, ...menu }: ComposerPanelProps) {
  const app = useApp();
  return (
    <Menu label="Тип вложения" side="above" align="start" {...menu}>
      {attachmentCommands
        .filter((command) => command.isOffered(facts))
        .map((command) => (
          <MenuItem
            key={command.label(facts)}
            icon={command.icon}
            disabled={command.isDisabled?.(app, facts)}
            onSelect={() => command.run(app, facts)}
          >
            {command.label(facts)}
          </MenuItem>
        ))}
    </Menu>
  );
}
