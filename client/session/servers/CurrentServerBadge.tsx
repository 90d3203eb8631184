import type { ServerSelectionState } from "../../../shared/desktop/bridge.ts";
import { ShieldGlyph } from "../../look/icons/glyphs.ts";
import "./servers.css";

/** Says where a password or code is about to go, to those who have ever used another server than the default. */
export function CurrentServerBadge({ servers }: { servers?: ServerSelectionState }) {
  if (!servers || (!servers.active && servers.remembered.length === 0)) return null;
  const origin = servers.active?.origin ?? servers.defaultOrigin;
  return (
    <div className="serverBadge" role="group" aria-label="Текущий сервер">
      <ShieldGlyph size="small" />
      <strong>{servers.active?.displayName ?? "Velmo"}</strong>
      <span title={origin}>{origin.replace("https://", "")}</span>
    </div>
  );
}
