import { useMemo, type CSSProperties, type MouseEvent } from "react";
import { parseMessageLink } from "../../../core/links/messageLinksRules.ts";
import { askToConfirm } from "../../../look/overlays/questions.tsx";
import type { PreviewTextRun } from "../../../records/securePreview.ts";
import { useApp } from "../../../runtime/context.ts";
import { loginSignal } from "../../../session/login.ts";
import { splitAtHits } from "../search/searchRules.ts";

interface TextLayerProps {
  runs: PreviewTextRun[];
  pageRatio: number;
  query: string;
  activeRunIndex: number | undefined;
  onOpenMessageLink(href: string): boolean;
}

const OUTER_SCHEMES = ["http:", "https:", "mailto:"];
/** Of a run's height. */
const FONT_SHARE = 0.8;
const MEASURED_FONT_PX = 100;
const MAX_SHOWN_LINK_LENGTH = 200;

/** Invisible text over the page's picture: it can be selected, marked and followed. */
export function SecurePreviewTextLayer({ runs, pageRatio, query, activeRunIndex, onOpenMessageLink }: TextLayerProps) {
  const app = useApp();
  const places = useMemo(() => placeRuns(runs, pageRatio), [runs, pageRatio]);

  async function follow(event: MouseEvent, link: string) {
    if (event.button > 1) return;
    event.preventDefault();
    event.stopPropagation();
    const address = outerAddress(link);
    if (onOpenMessageLink(link) || !address) return;
    const confirmed = await askToConfirm({
      title: "Открыть внешнюю ссылку вне Velmo?",
      text: address.slice(0, MAX_SHOWN_LINK_LENGTH),
      confirmLabel: "Открыть",
      signal: loginSignal(app),
    });
    if (confirmed) open(address, "_blank", "noopener,noreferrer");
  }

  return (
    <div className="pageText">
      {runs.map(({ text, link, direction, order, x, y, width, height }, index) => {
        const isActive = index === activeRunIndex;
        const pieces = splitAtHits(text, query);
        // The server also finds a phrase that only begins in this run.
        const marked = isActive && pieces.length === 1 ? ["", text] : pieces;
        const next = runs[index + 1];
        const endsLine = next && Math.abs(next.y - y) > height / 2;
        // A word may change its look in the middle.
        const endsWord = next && Math.abs(next.x - x - width) > height / 10;
        const run = {
          style: places[index],
          dir: direction,
          "data-active": isActive || undefined,
          children: [
            ...marked.map((piece, at) => (at % 2 === 1 ? <mark key={at}>{piece}</mark> : piece)),
            // Parts it from the next one in what is copied.
            endsLine ? <br key="end" /> : endsWord && " ",
          ],
        };
        const key = `${order} ${index}`;
        // Links come from a stranger's file: any other kind stays plain text.
        if (!link || !(outerAddress(link) || parseMessageLink(link))) return <span key={key} {...run} />;
        const onPress = (event: MouseEvent) => void follow(event, link);
        return (
          <a key={key} href={link} target="_blank" rel="noreferrer" onClick={onPress} onAuxClick={onPress} {...run} />
        );
      })}
    </div>
  );
}

/** Without a user's name, which can look like a site and push the real one out of the question. */
function outerAddress(link: string): string | undefined {
  const address = URL.parse(link);
  if (!address || !OUTER_SCHEMES.includes(address.protocol)) return undefined;
  address.username = address.password = "";
  return address.href;
}

/** Each text is stretched to the width that it has in the picture, so that a selection lies on its letters. */
function placeRuns(runs: PreviewTextRun[], pageRatio: number): CSSProperties[] {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  if (context) context.font = `${MEASURED_FONT_PX}px ${getComputedStyle(document.body).fontFamily}`;
  return runs.map(({ text, x, y, width, height }) => {
    const fontSize = (height / pageRatio) * FONT_SHARE;
    const ownWidth = ((context?.measureText(text).width ?? 0) / MEASURED_FONT_PX) * fontSize;
    return {
      left: `${x * 100}%`,
      top: `${y * 100}%`,
      fontSize: `${fontSize * 100}cqw`,
      lineHeight: 1 / FONT_SHARE,
      scale: ownWidth > 0 ? `${width / ownWidth} 1` : undefined,
    };
  });
}
