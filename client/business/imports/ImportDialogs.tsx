import { useSlice } from "../../runtime/context.ts";
import { ImportDialog } from "./ImportDialog.tsx";
import { chatImports } from "./importState.ts";
import { RollbackDialog } from "./RollbackDialog.tsx";
import "./imports.css";

export function ImportDialogs() {
  const { staged, rollback } = useSlice(chatImports, (state) => state);
  return (
    <>
      {staged && <ImportDialog staged={staged} />}
      {rollback && <RollbackDialog rollback={rollback} />}
    </>
  );
}
