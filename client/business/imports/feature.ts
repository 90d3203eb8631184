import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { chatImports } from "./importState.ts";

export const importsFeature: Feature = {
  handlers: { imports: later(async () => (await import("./importHandlers.ts")).createImportHandlers) },
  chatCommands: async () => (await import("./ImportMenuItems.tsx")).importMenuItems,
  dialogs: [
    lazyDialog({
      slice: chatImports,
      isOpen: ({ staged, rollback }) => Boolean(staged || rollback),
      load: async () => (await import("./ImportDialogs.tsx")).ImportDialogs,
      close: (app) => app.slice(chatImports).set(chatImports.initial()),
    }),
  ],
};
