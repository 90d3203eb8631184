import { useEffect, useRef, useState } from "react";
import { ShieldGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { SecurePreviewPages } from "./pages/SecurePreviewPages.tsx";
import type { PreviewViewProps } from "./previewView.ts";
import { PreviewSearchField } from "./search/PreviewSearchField.tsx";
import { normalizeForPreviewSearch } from "./search/searchRules.ts";
import { useSecurePreviewSearch } from "./search/useSecurePreviewSearch.ts";
import { SecurePreviewWorkbook, type WorkbookViewMode } from "./workbook/SecurePreviewWorkbook.tsx";

export function SecurePreviewDocument(props: Omit<PreviewViewProps, "query" | "activeResult">) {
  const { manifest, accessToken } = props;
  const ref = useRef<HTMLElement>(null);
  const [typed, setTyped] = useState("");
  const [viewMode, setViewMode] = useState<WorkbookViewMode>("grid");
  const isWorkbook = manifest.kind === "xlsx";
  const isSearchOffered = Boolean(manifest.capabilities.search) && viewMode === "grid";
  const query = typed.trim();
  const search = useSecurePreviewSearch({ manifest, accessToken, query, scope: isWorkbook ? "grid" : "document" });
  const view = isSearchOffered
    ? { ...props, query: normalizeForPreviewSearch(query), activeResult: search.activeResult }
    : { ...props, query: "", activeResult: undefined };

  // The keys scroll the document at once, unless the user has gone to some control while it loaded.
  useEffect(() => {
    if (!document.activeElement?.matches(".viewer, body")) return;
    ref.current?.querySelector<HTMLElement>(".pageColumn, .sheet")?.focus({ focusVisible: false });
  }, []);

  return (
    <section ref={ref} className="securePreview" aria-label={`Безопасный предпросмотр ${manifest.displayName}`}>
      <div className="officeBar">
        <Chip variant="accent" icon={ShieldGlyph}>
          Безопасная копия
        </Chip>
        {isSearchOffered && <PreviewSearchField value={typed} search={search} onChange={setTyped} />}
      </div>
      {isSearchOffered && search.failed && (
        <Banner variant="warning">
          Навигация по результатам временно недоступна; загруженные совпадения продолжают подсвечиваться.
        </Banner>
      )}
      {isWorkbook ? (
        <SecurePreviewWorkbook {...view} viewMode={viewMode} onViewModeChange={setViewMode} />
      ) : (
        <SecurePreviewPages {...view} />
      )}
    </section>
  );
}
