/*
 * Draws the glyph for an availability kind and puts the kind into its class name; any kind but the
 * three tested ones falls through to `SelectGlyph`.
 */
import { MoonGlyph, PhoneFillGlyph, SelectGlyph, VacationGlyph } from "../../look/icons/glyphs.ts";

export function AvailabilityStatusIcon({ kind }: { kind: string }) {
  const className = `availabilityStatusIcon availabilityStatusIcon-${kind}`;
  if (kind === "on_call") return <PhoneFillGlyph className={className} />;
  if (kind === "away") return <MoonGlyph className={className} />;
  if (kind === "vacation") return <VacationGlyph className={className} />;
  return <SelectGlyph className={className} />;
}
