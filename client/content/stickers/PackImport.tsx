import { useState, type FormEvent } from "react";
import { useClock } from "../../core/dates/useClock.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { CheckGlyph, SearchGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { StickerScope } from "../../records/stickerPack.ts";
import { useApp } from "../../runtime/context.ts";
import { featuredStickerPacks, PACK_LINK_DOMAIN } from "./featuredStickerPacks.ts";
import { describeStickerImportProgress } from "./importTexts.ts";
import { importStickerPack } from "./packActions.ts";
import { findAddedPack, parseStickerPackRef } from "./packRules.ts";
import { stickerPicker, type RunningImport, type StickerPickerState } from "./stickerPicker.ts";
import { filterFeaturedPacks } from "./stickerSearch.ts";

const stickerCatalogPageSize = 80;
const TEXTS = {
  user: { action: "Импорт", done: "Добавлен" },
  space: { action: "В пространство", done: "В пространстве" },
};
const IMPORTING = "Импортируем…";

/** Adds a pack by its link, or from the catalogue. */
export function PackImport({ state, spaceId = "" }: { state: StickerPickerState; spaceId: string | undefined }) {
  const app = useApp();
  const picker = app.slice(stickerPicker);
  const { packs, importField, catalogQuery, runningImport, manageableSpaces } = state;
  const [limit, setLimit] = useState(stickerCatalogPageSize);
  const matching = filterFeaturedPacks(featuredStickerPacks, catalogQuery);
  const shown = matching.slice(0, limit);
  const scopes: StickerScope[] = manageableSpaces.some(({ id }) => id === spaceId) ? ["user", "space"] : ["user"];
  const canStart = (scope: StickerScope) => !runningImport && importField.trim() !== "" && !isAdded(importField, scope);
  const start = (reference: string, scope: StickerScope) =>
    void importStickerPack(app, reference, { scope, spaceId: spaceId || undefined });

  function isAdded(reference: string, scope: StickerScope): boolean {
    return findAddedPack(packs, reference, { scope, spaceId }) !== undefined;
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    if (canStart("user")) start(importField, "user");
  }

  function search(typed: string) {
    picker.set({ catalogQuery: typed });
    setLimit(stickerCatalogPageSize);
  }

  return (
    <>
      <form className="packImport" onSubmit={submit}>
        <input
          className="input"
          aria-label="Ссылка или short name Telegram pack"
          placeholder="Ссылка на стикерпак Telegram"
          autoComplete="off"
          spellCheck={false}
          data-autofocus
          value={importField}
          onChange={(event) => picker.set({ importField: event.target.value })}
        />
        {scopes.map((scope) => {
          const action = runningImport?.scope === scope ? IMPORTING : TEXTS[scope].action;
          return (
            <Button key={scope} disabled={!canStart(scope)} onClick={() => start(importField, scope)}>
              {isAdded(importField, scope) ? TEXTS[scope].done : action}
            </Button>
          );
        })}
        {runningImport && <ImportProgress running={runningImport} />}
      </form>
      <div className="packSearch">
        <SearchField
          label="Поиск Telegram sticker catalog"
          placeholder="Поиск по каталогу"
          value={catalogQuery}
          onChange={search}
        />
        <small>
          {shown.length} из {matching.length}
        </small>
      </div>
      {shown.length === 0 ? (
        <EmptyState className="pickerBody" role="status" icon={SearchGlyph} title="Ничего не найдено." />
      ) : (
        <div className="pickerBody scrolls">
          <ul aria-label="Каталог Telegram-паков">
            {shown.map(({ ref, title, url, subtitle, preview }) => (
              <li key={ref} className="packRow">
                <span className="listRowIcon" aria-hidden>
                  {preview[0]}
                </span>
                <span className="listRowText">
                  <strong>
                    {title}{" "}
                    <a href={url} target="_blank" rel="noreferrer">
                      {PACK_LINK_DOMAIN}
                    </a>
                  </strong>
                  <small>{subtitle}</small>
                </span>
                <div>
                  {scopes.map((scope) =>
                    isAdded(ref, scope) ? (
                      <Chip key={scope} variant="accent" icon={CheckGlyph}>
                        {TEXTS[scope].done}
                      </Chip>
                    ) : (
                      <Button key={scope} size="small" disabled={!!runningImport} onClick={() => start(ref, scope)}>
                        {runningImport?.packRef === ref && runningImport.scope === scope
                          ? IMPORTING
                          : TEXTS[scope].action}
                      </Button>
                    ),
                  )}
                </div>
              </li>
            ))}
          </ul>
          {matching.length > limit && (
            <Button variant="quiet" wide onClick={() => setLimit(limit + stickerCatalogPageSize)}>
              Показать еще {Math.min(stickerCatalogPageSize, matching.length - limit)}
            </Button>
          )}
        </div>
      )}
    </>
  );
}

function ImportProgress({ running: { packRef, startedAt } }: { running: RunningImport }) {
  const { label, elapsedLabel } = describeStickerImportProgress(useClock(1000) - startedAt);
  return (
    <div className="packProgress" role="progressbar" aria-label={label} aria-valuetext={`${label} ${elapsedLabel}`}>
      <strong>{label}</strong>
      <small>
        @{parseStickerPackRef(packRef) || packRef} · {elapsedLabel}
      </small>
      <span className="progress progress-open">
        <i />
      </span>
    </div>
  );
}
