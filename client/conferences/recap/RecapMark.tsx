import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { RecapGlyph } from "../../look/icons/glyphs.ts";

/** In the colour of the meeting's name, as everywhere else. */
export function RecapMark({ title }: { title: string }) {
  return (
    <span className="avatar avatar-group" data-tone={avatarTone(title, "group")} aria-hidden="true">
      <span className="avatarFace">
        <RecapGlyph />
      </span>
    </span>
  );
}
