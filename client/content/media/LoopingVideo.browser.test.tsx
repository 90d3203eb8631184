import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { LoopingVideo } from "./LoopingVideo.tsx";

test("a silent video rests while it is scrolled out of sight", async () => {
  const { container } = await render(
    <div style={{ height: 200, overflow: "auto" }}>
      <LoopingVideo />
      <p style={{ height: 1000 }} />
    </div>,
  );
  const [list, video] = [container.querySelector("div"), container.querySelector("video")];
  for (const [scrollTop, paused] of [
    [0, false],
    [600, true],
    [0, false],
  ] as const) {
    list?.scrollTo(0, scrollTop);
    await expect.poll(() => video?.paused).toBe(paused);
  }
});
