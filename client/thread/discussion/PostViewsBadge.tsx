import { useState, type MouseEvent } from "react";
import { EyeGlyph } from "../../look/icons/glyphs.ts";
import { Popover } from "../../look/overlays/Popover.tsx";
import type { ContentProps } from "../message/messageContent.ts";
import { ReadersList } from "../readers/ReadersList.tsx";
import "./discussion.css";

export function PostViewsBadge({ message, setting }: ContentProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const count = message.view_count ?? 0;
  const shown = count.toLocaleString("ru-RU");
  const label = `Просмотры: ${shown}`;
  if (!setting.canManage || !message.capabilities?.can_view_readers) {
    return (
      <span className="channelPostViews" role="img" aria-label={label}>
        <EyeGlyph />
        {shown}
      </span>
    );
  }

  function toggle(event: MouseEvent) {
    event.preventDefault();
    event.stopPropagation();
    setAnchor(anchor ? null : event.currentTarget);
  }

  return (
    <>
      <button
        type="button"
        className="channelPostViews channelPostViewsButton fullTarget"
        aria-label={`${label}. Кто прочитал`}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        onClick={toggle}
        onContextMenu={toggle}
      >
        <EyeGlyph />
        {shown}
      </button>
      {anchor && (
        <Popover
          anchor={anchor}
          role="dialog"
          label="Кто прочитал сообщение"
          className="peoplePopover"
          initialFocus="ul"
          onClose={() => setAnchor(null)}
        >
          <ReadersList message={message} count={count} assetToken={setting.assetToken} />
        </Popover>
      )}
    </>
  );
}
