import { onCallLabel } from "../../core/avatars/presenceRules.ts";
import { ChevronRightGlyph } from "../../look/icons/glyphs.ts";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ownStatus, useOwnPresence } from "./ownStatus.ts";
import { StatusMark } from "./StatusMark.tsx";
import { availabilityKindLabel, availabilityStatusLine } from "./statusTexts.ts";

/** The own status on the profile page; it leads to the editor. */
export function StatusRow() {
  const app = useApp();
  const status = useOwnPresence();
  if (!useSlice(ownStatus, (own) => own.statusEditorEnabled)) return null;
  const onCall = onCallLabel(status);
  return (
    <ListRow
      className="profileStatusCard"
      aria-label={`Изменить статус: ${onCall || availabilityKindLabel(status.kind)}`}
      start={<StatusMark className="listRowIcon" status={status} />}
      title={onCall || availabilityStatusLine(status)}
      subtitle={<bdi>{status.message?.trim() || "Изменить статус"}</bdi>}
      end={<ChevronRightGlyph size="small" />}
      onClick={() => app.do.availability.openStatusEditor()}
    />
  );
}
