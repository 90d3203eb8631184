import { ChevronDownGlyph, DevicesGlyph, MobileGlyph, MonitorGlyph } from "../../../look/icons/glyphs.ts";
import { resolveDownloadLinks } from "./downloadLinks.ts";
import "./DownloadCards.css";

export function DownloadCards({ title, hint }: { title: string; hint?: string }) {
  const links = resolveDownloadLinks();
  if (links.length === 0) return null;
  return (
    <details className="downloads">
      <summary>
        <DevicesGlyph />
        <span>
          <strong>{title}</strong>
          {hint && <small>{hint}</small>}
        </span>
        <ChevronDownGlyph />
      </summary>
      <div className="downloadCards">
        {links.map((link) => (
          <a key={link.title} className="listRow" href={link.href} target="_blank" rel="noreferrer">
            <span className="listRowIcon">{link.device === "phone" ? <MobileGlyph /> : <MonitorGlyph />}</span>
            <span className="listRowText">
              <strong>{link.title}</strong>
              <small>{link.hint}</small>
            </span>
          </a>
        ))}
      </div>
    </details>
  );
}
