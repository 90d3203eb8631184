import { onCallLabel } from "../../core/avatars/presenceRules.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ownStatus, useOwnPresence } from "./ownStatus.ts";
import { StatusMark } from "./StatusMark.tsx";
import { availabilityStatusLine } from "./statusTexts.ts";
import "./StatusMenuItem.css";

export function StatusMenuItem() {
  const app = useApp();
  const status = useOwnPresence();
  if (!useSlice(ownStatus, (own) => own.statusEditorEnabled)) return null;
  return (
    <MenuItem className="statusMenuItem" onSelect={() => app.do.availability.openStatusEditor()}>
      <StatusMark status={status} />
      {onCallLabel(status) || availabilityStatusLine(status)} <small>Изменить статус</small>
    </MenuItem>
  );
}
