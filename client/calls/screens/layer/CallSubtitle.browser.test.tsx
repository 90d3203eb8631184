import { StrictMode } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import type { Call } from "../../../records/call.ts";
import { callWith } from "../panel/testing/callSamples.ts";
import { CallSubtitle } from "./CallSubtitle.tsx";

afterEach(() => vi.useRealTimers());

test("a clock follows its call, outlives another one, and leaves no timer behind", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  const view = (call: Call) => (
    <StrictMode>
      <CallSubtitle call={call} />
    </StrictMode>
  );
  const call = callWith(["anna"], { answered_at: new Date().toISOString() });
  const first = await render(view(call));
  const second = await render(view({ ...call, status: "ringing" }));
  expect(second.container.textContent).toBe("Ожидание ответа");

  await second.rerender(view(call));
  await first.unmount();
  vi.advanceTimersByTime(2000);
  expect(second.container.textContent).toBe("2 участника · 00:02");
  await second.unmount();
  expect(vi.getTimerCount()).toBe(0);
});
