import { forwardPicker } from "../../conversations/forwarding/forwardPicker.ts";
import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";

export const forwardPickerFeature: Feature = {
  dialogs: [
    lazyDialog({
      slice: forwardPicker,
      isOpen: ({ messages }) => messages !== null,
      load: async () => (await import("./ForwardPickerDialog.tsx")).ForwardPickerDialog,
      close: (app) => app.slice(forwardPicker).set({ messages: null }),
    }),
  ],
};
