import type { AppRuntime } from "../../runtime/runtime.ts";
import { saveScheduleEdit } from "../scheduled/schedulePlanner.ts";

/** What is rare in an edit. */
export interface EditHandlers {
  saveScheduleEdit(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    edits: EditHandlers;
  }
}

export function createEditHandlers(app: AppRuntime): EditHandlers {
  return { saveScheduleEdit: () => saveScheduleEdit(app) };
}
