import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { FormGroup } from "../../look/administration/FormRow.tsx";
import { ChevronDownGlyph, PlusGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import {
  CHANNEL_LINK_KINDS,
  channelLinkRule,
  MOST_CHANNEL_LINKS,
  normalizeChannelLinkKind,
  parseChannelLinkRows,
  PART_SIGN,
  type ChannelLink,
} from "./channelLinkRules.ts";

interface ChannelLinksEditorProps {
  links: readonly ChannelLink[] | string;
  disabled: boolean;
  onChange(links: readonly ChannelLink[] | string): void;
}

export function ChannelLinksEditor({ links, disabled, onChange }: ChannelLinksEditorProps) {
  if (typeof links === "string") {
    return (
      <FormGroup stacked label="Ссылки на другие каналы" error="Формат ссылки: название | тип | ссылка">
        <textarea
          className="input"
          rows={3}
          aria-label="Ссылки на другие каналы"
          placeholder={"Поддержка | telegram | https://t.me/example\nПочта | email | mailto:help@example.ru"}
          value={links}
          disabled={disabled}
          onChange={({ target }) => onChange(target.value)}
          // Not at every key: the rows would take the place of the text while it is being typed.
          onBlur={() => onChange(parseChannelLinkRows(links) ?? links)}
        />
      </FormGroup>
    );
  }

  const edit = (place: number, change: Partial<ChannelLink>) =>
    onChange(links.map((link, index) => (index === place ? { ...link, ...change } : link)));

  return (
    <FormGroup
      stacked
      label="Ссылки на другие каналы"
      hint={
        links.length === 0 &&
        "Ссылки появятся в приветственном экране webchat и не будут открывать сторонние каналы до клика пользователя."
      }
    >
      {links.map(({ label, kind, url }, place) => (
        <div key={place} className="channelLink">
          <input
            className="input"
            aria-label="Название канала"
            placeholder={channelLinkRule(kind).label}
            value={label}
            disabled={disabled}
            onChange={({ target }) => edit(place, { label: target.value.replaceAll(PART_SIGN, "") })}
          />
          <span className="select">
            <select
              className="input"
              aria-label="Тип канала"
              value={kind}
              disabled={disabled}
              onChange={({ target }) => edit(place, { kind: normalizeChannelLinkKind(target.value) })}
            >
              {CHANNEL_LINK_KINDS.map((option) => (
                <option key={option} value={option}>
                  {channelLinkRule(option).label}
                </option>
              ))}
            </select>
            <ChevronDownGlyph size="small" />
          </span>
          <input
            className="input"
            aria-label="Ссылка канала"
            placeholder={channelLinkRule(kind).example}
            spellCheck={false}
            value={url}
            disabled={disabled}
            onChange={({ target }) => edit(place, { url: target.value })}
          />
          <IconButton
            icon={TrashGlyph}
            label="Удалить"
            disabled={disabled}
            onClick={() => onChange(links.toSpliced(place, 1))}
          />
        </div>
      ))}
      <div className="buttonRow">
        <Button
          icon={PlusGlyph}
          disabled={disabled || links.length >= MOST_CHANNEL_LINKS}
          onClick={() => onChange([...links, { label: "", kind: "telegram", url: "" }])}
        >
          Добавить канал
        </Button>
      </div>
    </FormGroup>
  );
}
