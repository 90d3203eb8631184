import { useEffect, useRef } from "react";
import { FieldError } from "../../look/controls/Field.tsx";
import { PlusGlyph, StickerGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { Sticker } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { loadStickerPacks } from "./packActions.ts";
import { PackBrowser } from "./PackBrowser.tsx";
import { PackImport } from "./PackImport.tsx";
import { selectedPackOf, stickerPicker } from "./stickerPicker.ts";
import { StickerView } from "./StickerView.tsx";
import "./StickerPanel.css";

interface StickerPanelProps {
  /** Of the open chat. */
  spaceId: string | undefined;
  accessToken: string;
  onSend(sticker: Sticker): void;
}

/** The rail of packs above one pack or the import, for an `EmojiPickerFrame`. */
export function StickerPanel({ spaceId, accessToken, onSend }: StickerPanelProps) {
  const app = useApp();
  const picker = app.slice(stickerPicker);
  const state = useSlice(stickerPicker, (whole) => whole);
  const { packs, isCatalogOpen, message } = state;
  const selected = selectedPackOf(state);
  const rail = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const shown = new AbortController();
    void loadStickerPacks(app, spaceId, shown.signal);
    return () => {
      shown.abort();
      // It has been seen. What fails from now on waits for the next opening.
      picker.set({ message: "" });
    };
  }, [app, picker, spaceId]);

  // An import or a removal ends by taking away the control that had the focus.
  useEffect(() => {
    if (document.activeElement !== document.body) return;
    rail.current?.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
  }, [selected?.id, isCatalogOpen]);

  return (
    <>
      <div ref={rail} className="packRail" role="group" aria-label="Паки стикеров">
        <button
          type="button"
          aria-label="Добавить стикерпак"
          title="Добавить стикерпак"
          aria-pressed={isCatalogOpen}
          onClick={() => picker.set({ isCatalogOpen: !isCatalogOpen })}
        >
          <PlusGlyph />
        </button>
        {packs.map(({ id, title, stickers }) => (
          <button
            key={id}
            type="button"
            aria-label={title}
            title={title}
            aria-pressed={id === selected?.id && !isCatalogOpen}
            onClick={() => picker.set({ selectedPackId: id, stickerQuery: "", isCatalogOpen: false })}
          >
            {stickers?.[0] ? <StickerView sticker={stickers[0]} accessToken={accessToken} /> : Array.from(title)[0]}
          </button>
        ))}
      </div>
      {isCatalogOpen && <PackImport state={state} spaceId={spaceId} />}
      {!isCatalogOpen && selected && (
        <PackBrowser state={state} pack={selected} accessToken={accessToken} onSend={onSend} />
      )}
      {!isCatalogOpen && !selected && (
        <EmptyState className="pickerBody" icon={StickerGlyph} title="Стикеры пока недоступны." />
      )}
      {message && <FieldError>{message}</FieldError>}
    </>
  );
}
