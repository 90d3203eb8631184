import type { Glyph } from "../../look/icons/glyph.tsx";
import { DocumentGlyph, ImageGlyph, PollGlyph, VideoCameraGlyph } from "../../look/icons/glyphs.ts";
import { Menu, MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import type { ComposerCommand, ComposerPanelProps } from "./composerFacts.ts";
import { composerView } from "./composerView.ts";
import { type AttachmentPickerKind, openAttachmentPicker } from "./files/openAttachmentPicker.ts";

const createPoll: ComposerCommand = {
  icon: PollGlyph,
  label: () => "Опрос",
  isOffered: ({ conversation }) => Boolean(conversation?.polls_enabled),
  run: (app) => app.slice(composerView).set({ isPollComposerOpen: true }),
};

const pickImages = picker("image", "Изображение", ImageGlyph);
const pickVideos = picker("video", "Видео", VideoCameraGlyph);
const pickAnyFiles = picker("file", "Файл", DocumentGlyph);

function picker(kind: AttachmentPickerKind, label: string, icon: Glyph): ComposerCommand {
  return {
    icon,
    label: () => label,
    isOffered: () => true,
    run: (app, { conversationId }) => openAttachmentPicker(app, kind, conversationId),
  };
}

/** The "+" menu, from the top. */
const attachmentCommands: readonly ComposerCommand[] = [createPoll, pickImages, pickVideos, pickAnyFiles];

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
