import { useEffect, useRef, useState } from "react";
import type { ComposerMode } from "../../../conversations/drafts/composerDraft.ts";
import { dataTransferFiles } from "../../../core/media/dataTransferFiles.ts";
import { useApp } from "../../../runtime/context.ts";
import { attachFiles } from "./attachFiles.ts";
import "./DropZone.css";

interface DropZoneProps {
  /** Selector of the ancestor that takes the drop. It also has to be the nearest positioned one. */
  zone: string;
  /** Whose draft gets the files; empty where nothing can be written. */
  conversationId: string;
  /** An edit and a forward take none, and say so once they are dropped. */
  mode?: ComposerMode;
}

/** A drag that ends outside the window tells nobody; only its silence does. */
const HIDE_AFTER_MS = 160;

export function DropZone({ zone, conversationId, mode = "compose" }: DropZoneProps) {
  const app = useApp();
  const overlay = useRef<HTMLDivElement>(null);
  const [isActive, setActive] = useState(false);

  useEffect(() => {
    const element = overlay.current?.closest<HTMLElement>(zone);
    const listening = new AbortController();
    let hiding: ReturnType<typeof setTimeout> | undefined;
    // A picture dragged out of a message counts as a file too, and a slip of the hand would attach it.
    let isOwnDrag = false;

    function follow(event: DragEvent) {
      const { type, dataTransfer, relatedTarget } = event;
      if (type === "dragstart" || type === "dragend") isOwnDrag = type === "dragstart";
      if (isOwnDrag || !dataTransfer?.types.includes("Files")) return;
      // Also where files are not taken: the browser would leave the page to show them.
      event.preventDefault();
      // The editor would put the caret where the file was dropped, in the middle of a word.
      event.stopPropagation();
      dataTransfer.dropEffect = conversationId ? "copy" : "none";
      if (!conversationId || (type === "dragleave" && element?.contains(relatedTarget as Node | null))) return;
      clearTimeout(hiding);
      hiding = setTimeout(setActive, HIDE_AFTER_MS, false);
      setActive(type === "dragenter" || type === "dragover");
      if (type === "drop") void attachFiles(app, dataTransferFiles(dataTransfer), conversationId, mode);
    }

    for (const type of ["dragstart", "dragend", "dragenter", "dragover", "dragleave", "drop"] as const) {
      element?.addEventListener(type, follow, { capture: true, signal: listening.signal });
    }
    return () => listening.abort();
  }, [app, zone, conversationId, mode]);

  return (
    <div ref={overlay} className="dropZone" hidden={!isActive || mode !== "compose"} aria-hidden>
      <strong>Перетащите файл сюда</strong>
      Добавим его во вложения перед отправкой
    </div>
  );
}
