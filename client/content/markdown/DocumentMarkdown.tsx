import { useMemo, type MouseEvent } from "react";
import { followMarkdownTarget } from "./followMarkdownTarget.ts";
import { renderMarkdown } from "./messageMarkdown.ts";
import { drawTurnAnchor, followInnerLink } from "./innerLinks.tsx";
import "./markdown.css";
import "./DocumentMarkdown.css";

interface DocumentMarkdownProps {
  value: string;
  /** Is offered every link first; true when it took it. */
  onOpenMessageLink?: (link: string) => boolean;
}

const MIDDLE_BUTTON = 1;

/** A Markdown text that is read as a page of its own. */
export function DocumentMarkdown({ value, onOpenMessageLink }: DocumentMarkdownProps) {
  const content = useMemo(() => renderMarkdown({ value, variant: "document", drawBlock: drawTurnAnchor }), [value]);
  const follow = ({ nativeEvent }: MouseEvent) =>
    followInnerLink(nativeEvent) || followMarkdownTarget(nativeEvent, { onOpenMessageLink });
  return (
    <div
      className="attachmentViewerDocumentMarkdown messageMarkdown"
      onClick={follow}
      onAuxClick={(event) => event.button === MIDDLE_BUTTON && follow(event)}
    >
      {content}
    </div>
  );
}
