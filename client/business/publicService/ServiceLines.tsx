import type { ReactNode } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { CheckGlyph } from "../../look/icons/glyphs.ts";
import type { PublicServiceEntry, PublicServiceProfile } from "../../records/clientService.ts";
import "../../chats/details/placeHero.css";
import "./publicService.css";

// What the page inside the messenger and the one for guests have in common. The latter has no runtime.

interface ServiceHeroProps {
  profile: PublicServiceProfile;
  avatarSrc: string | undefined;
  children?: ReactNode;
}

export function ServiceHero({ profile: { title, description }, avatarSrc, children }: ServiceHeroProps) {
  return (
    <header className="placeHero canvas" data-tone={avatarTone(title, "space")}>
      {children}
      <Avatar kind="space" title={title} src={avatarSrc} />
      <h2 tabIndex={-1}>{title}</h2>
      {description && <p>{description}</p>}
    </header>
  );
}

interface LineListProps {
  lines: readonly PublicServiceEntry[];
  selected: PublicServiceEntry;
  channelsOf(line: PublicServiceEntry): string;
  onSelect(line: PublicServiceEntry): void;
}

export function LineList({ lines, selected, channelsOf, onSelect }: LineListProps) {
  return (
    <ul className="serviceLines">
      {lines.map((line) => (
        <li key={line.space_folder_id}>
          <button type="button" aria-pressed={line === selected} onClick={() => onSelect(line)}>
            <span>
              <strong>{line.title}</strong>
              {line.description && <span>{line.description}</span>}
              <small>{channelsOf(line)}</small>
            </span>
            {line === selected && <CheckGlyph />}
          </button>
        </li>
      ))}
    </ul>
  );
}
