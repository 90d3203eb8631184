import { defineSlice } from "../../runtime/slice.ts";

export interface Notice {
  readonly id: number;
  readonly text: string;
}

/** What handlers report to the user. It belongs to the device: the text of a sign-out has to outlive the account. */
export const statusLine = defineSlice("statusLine", "device", () => ({
  /** Shown by the sign-in screens only. */
  statusText: "Проверяем сохраненную сессию…",
  errorText: "",
  notice: null as Notice | null,
  /** One flag for the whole shell: a long operation runs and action buttons are disabled. Set by `whileBusy` alone. */
  busy: false,
}));
