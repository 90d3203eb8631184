import { useSlice } from "../../runtime/context.ts";
import { TelegramImportDialog } from "./TelegramImportDialog.tsx";
import { chatImports } from "./importState.ts";
import { RollbackDialog } from "./RollbackDialog.tsx";
import "./imports.css";

export function ImportDialogs() {
  const { staged, rollback } = useSlice(chatImports, (state) => state);
  return (
    <>
      {staged && <TelegramImportDialog staged={staged} />}
      {rollback && <RollbackDialog rollback={rollback} />}
    </>
  );
}
