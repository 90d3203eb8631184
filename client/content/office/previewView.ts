import type { PreviewSearchResult, SecurePreviewManifest } from "../../records/securePreview.ts";

/** What pages and workbooks alike are drawn from. */
export interface PreviewViewProps {
  manifest: SecurePreviewManifest;
  accessToken: string;
  zoom: number;
  /** Trimmed, and through `normalizeForPreviewSearch`. Empty, it marks nothing. */
  query: string;
  activeResult: PreviewSearchResult | undefined;
  onOpenMessageLink(href: string): boolean;
}
