import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";

export const forwardPickerFeature: Feature = {
  dialogs: [dialogOf("forward", async () => (await import("./ForwardPickerDialog.tsx")).ForwardPickerDialog)],
};
