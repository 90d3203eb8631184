import type { KeyboardEvent } from "react";
import { TextButton } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { CheckGlyph, PlusGlyph, SearchGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { Sticker } from "../../records/message.ts";
import type { StickerPack } from "../../records/stickerPack.ts";
import { useApp } from "../../runtime/context.ts";
import { addStickerPackToSpace, removeStickerPackFromMine, removeStickerPackFromSpace } from "./packActions.ts";
import { isMyPack } from "./packRules.ts";
import { stickerPicker, type StickerPickerState } from "./stickerPicker.ts";
import { filterStickerPacks } from "./stickerSearch.ts";
import { StickerView } from "./StickerView.tsx";

interface PackProps {
  state: StickerPickerState;
  pack: StickerPack;
}

interface PackBrowserProps extends PackProps {
  accessToken: string;
  onSend(sticker: Sticker): void;
}

const COLUMNS = 4;
const STEPS: Partial<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -COLUMNS, ArrowDown: COLUMNS };

/** The selected pack, or what a search finds in all of them. */
export function PackBrowser({ state, pack, accessToken, onSend }: PackBrowserProps) {
  const app = useApp();
  const { stickerQuery, isRemoving } = state;
  const isSearching = stickerQuery.trim() !== "";
  const results = isSearching ? filterStickerPacks(state.packs, stickerQuery) : [pack];
  const isManaged = !isSearching && isMyPack(pack);
  return (
    <>
      <SearchField
        label="Поиск стикеров"
        placeholder="Поиск стикеров во всех паках"
        data-autofocus
        value={stickerQuery}
        onChange={(typed) => app.slice(stickerPicker).set({ stickerQuery: typed })}
      />
      {results.length === 0 ? (
        <EmptyState className="pickerBody" role="status" icon={SearchGlyph} title="Ничего не найдено." />
      ) : (
        <div key={pack.id} className="pickerBody scrolls">
          {!isSearching && (
            <div className="packHead">
              <h3>{pack.title}</h3>
              {isManaged && (
                <TextButton disabled={isRemoving} onClick={() => void removeStickerPackFromMine(app, pack.id)}>
                  {isRemoving ? "Убираем..." : "Убрать из моих"}
                </TextButton>
              )}
            </div>
          )}
          {isManaged && state.manageableSpaces.length > 0 && <PackSpaces state={state} pack={pack} />}
          {results.map(({ id, title, stickers }) => (
            <section key={id} aria-label={title}>
              {isSearching && <h3 className="pickerTitle">{title}</h3>}
              <div className="stickerGrid" onKeyDown={moveByArrow}>
                {stickers?.map((sticker, index) => (
                  <button
                    key={sticker.id}
                    type="button"
                    aria-label={`Отправить стикер ${sticker.title ?? ""}`}
                    tabIndex={index === 0 ? 0 : -1}
                    onClick={() => onSend(sticker)}
                  >
                    <StickerView sticker={sticker} accessToken={accessToken} />
                  </button>
                ))}
              </div>
            </section>
          ))}
        </div>
      )}
    </>
  );
}

function PackSpaces({ state: { manageableSpaces, isSpaceBusy }, pack }: PackProps) {
  const app = useApp();
  const holding = manageableSpaces.filter(({ id }) => pack.space_ids?.includes(id));
  return (
    <div className="packSpaces">
      <header>
        <h4 className="fieldLabel">Добавлен в пространства</h4>
        <small>
          {holding.length} из {manageableSpaces.length}
        </small>
      </header>
      <ul>
        {manageableSpaces.map((space) => {
          const [Mark, action, change] = holding.includes(space)
            ? [CheckGlyph, "Убрать", removeStickerPackFromSpace]
            : [PlusGlyph, "Добавить", addStickerPackToSpace];
          return (
            <li key={space.id}>
              <Mark size="small" />
              <span title={space.title}>{space.title}</span>
              <TextButton disabled={isSpaceBusy} onClick={() => void change(app, pack.id, space.id)}>
                {isSpaceBusy ? "…" : action}
              </TextButton>
            </li>
          );
        })}
      </ul>
    </div>
  );
}

function moveByArrow(event: KeyboardEvent<HTMLElement>) {
  const step = STEPS[event.key];
  if (!step) return;
  event.preventDefault();
  const buttons = [...event.currentTarget.querySelectorAll("button")];
  const at = buttons.findIndex((button) => button === event.target);
  buttons[Math.min(at + step, buttons.length - 1)]?.focus();
}
