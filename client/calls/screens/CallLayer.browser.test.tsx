import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import type { Call } from "../../records/call.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { calls } from "../state/callState.ts";
import { CallLayer } from "./CallLayer.tsx";

test.for([
  ["a call", "ringing"],
  ["one's own call that is late", "joined"],
] as const)(
  "letters go on in the field that %s has covered, before anything else has heard of it",
  async ([, state]) => {
    const app = createAppRuntime([]);
    await render(
      <AppContext value={app}>
        <input aria-label="Название" />
        <CallLayer />
      </AppContext>,
    );
    const title = page.getByLabelText("Название");
    await title.fill("202");
    const call: Call = { id: "c", kind: "audio", status: "ringing", created_by: "b", participants: [] };
    call.current_device_state = state;
    app.slice(calls).set({ callsById: { c: call }, activeCallId: "c" });
    await expect.poll(() => document.querySelector(".activeRoomSurface")).not.toBeNull();
    (document.activeElement as HTMLElement).blur();
    await userEvent.keyboard("7");
    await expect.element(title).toHaveValue("2027");
  },
);
