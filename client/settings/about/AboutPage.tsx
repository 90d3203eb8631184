/*
 * Shows the product card and links to the legal documents. The addresses come from the policy in
 * the terms slice, while order, titles and icons come from `LEGAL_DOCUMENTS`. The page loads
 * nothing itself, so without a policy it shows the banner in place of the list.
 */
import { BrandMark } from "../../look/brand/BrandMark.tsx";
import { ArrowUpRightGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { useSlice } from "../../runtime/context.ts";
import { LEGAL_DOCUMENTS } from "../../session/terms/legalDocuments.ts";
import { termsState } from "../../session/terms/termsState.ts";
import "../profile/profile.css";

export function AboutPage() {
  const policy = useSlice(termsState, (terms) => terms.termsPolicy);
  // An entry with a missing or empty address is left out, so every row shown has somewhere to
  // lead. If only `privacy_url` is set, the list has one row.
  const documents = LEGAL_DOCUMENTS.filter(({ field }) => policy?.[field]);
  return (
    <>
      <div className="profileCard canvas">
        <BrandMark size={80} />
        <h3>Велмо</h3>
        <p>Мессенджер для команд</p>
      </div>
      {documents.length > 0 ? (
        <nav className="card listCard" aria-label="Правовые документы">
          <h3 className="cardTitle">Правовые документы</h3>
          {documents.map(({ field, title, Icon }) => (
            <a key={field} className="listRow" href={policy?.[field]} target="_blank" rel="noreferrer">
              <span className="listRowIcon">
                <Icon />
              </span>
              <span className="listRowText">
                <strong>{title}</strong>
              </span>
              <ArrowUpRightGlyph size="small" />
            </a>
          ))}
        </nav>
      ) : (
        <Banner>Правовые документы временно недоступны.</Banner>
      )}
    </>
  );
}
