import { vi } from "vitest";

/** What holds presses back does so until the answer is called, however slow the machine is. */
export function stayHeld(): () => void {
  const holds: Animation[] = [];
  const { animate } = Element.prototype;
  const spy = vi.spyOn(Element.prototype, "animate").mockImplementation(function (this: Element, ...how) {
    const hold = animate.apply(this, how);
    hold.pause();
    holds.push(hold);
    return hold;
  });
  return () => {
    spy.mockRestore();
    for (const hold of holds) hold.finish();
  };
}
