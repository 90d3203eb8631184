import { DocumentGlyph, LockGlyph, ShieldGlyph } from "../../look/icons/glyphs.ts";

/** `field` names the document's address in the policy. */
export const LEGAL_DOCUMENTS = [
  { field: "terms_url", title: "Условия использования", Icon: DocumentGlyph },
  { field: "privacy_url", title: "Политика конфиденциальности", Icon: LockGlyph },
  { field: "safety_url", title: "Правила безопасности", Icon: ShieldGlyph },
] as const;
