/*
 * Checks how long a notice stays and where the banners are mounted. The timing tests run on a
 * faked clock: they move it by hand, hold or release the toast with real DOM events, and rerender
 * after each so that React has applied the new state before time moves on. Both dismissal
 * callbacks report to one shared mock, which tells them apart by its argument.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { Modal } from "../../look/overlays/Modal.tsx";
import { AppBanners } from "./AppBanners.tsx";

const dismissed = vi.fn();
/**
 * Each call builds a new notice object, so a rerender with the same id also shows that the
 * countdown depends on the id and not on the object.
 */
const banners = (id: number, error = "") => (
  <AppBanners
    error={error}
    onDismissError={() => dismissed("error")}
    notice={{ id, text: "Скопировано" }}
    onDismissNotice={(id) => dismissed(id)}
  />
);
const toast = () => page.getByText("Скопировано").element();
const closeButton = (name: string) => page.getByRole("button", { name }).element() as HTMLElement;
/**
 * React derives its enter and leave events from `pointerover` and `pointerout`, which must bubble
 * to reach its listener.
 */
const pointer = (type: string, pointerType: string) =>
  toast().dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType }));

/**
 * Pins the moment to the millisecond: nothing one before it, exactly one call at it.
 */
function expectDismissalAfter(ms: number, id: number) {
  vi.advanceTimersByTime(ms - 1);
  expect(dismissed).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(dismissed).toHaveBeenCalledExactlyOnceWith(id);
}

// An earlier test may have left the real mouse just where the banners appear.
const mouseShield = Object.assign(document.createElement("style"), {
  textContent: ".appBanners * { pointer-events: none !important }",
});

beforeEach(() => {
  document.head.append(mouseShield);
  dismissed.mockClear();
  // `performance` must be faked along with the timers, because the toast works out its remaining
  // time from `performance.now()`.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
});
afterEach(() => {
  mouseShield.remove();
  vi.useRealTimers();
  // Takes back the faked `fullscreenElement`, which would otherwise send later banners into a
  // container that is gone.
  vi.restoreAllMocks();
});

// Of 5000 ms, 2000 pass before the hold, so 3000 are left; the 10 seconds under the hold, twice
// the full time, don't count.
test.each([
  ["the pointer", () => pointer("pointerover", "mouse"), () => pointer("pointerout", "mouse")],
  ["the focus", () => closeButton("Закрыть уведомление").focus(), () => closeButton("Закрыть уведомление").blur()],
])("a notice held by %s keeps the time it had left", async (_, hold, release) => {
  const { rerender } = await render(banners(1));
  vi.advanceTimersByTime(2000);
  hold();
  await rerender(banners(1));
  vi.advanceTimersByTime(10_000);
  release();
  await rerender(banners(1));
  expectDismissalAfter(3000, 1);
});

// The second notice arrives while the first is hovered. Its id is the toast's key, so it mounts
// without that hover, and the time kept for id 1 isn't used for id 2.
test("a new notice has its full time and no hold, a touch holds nothing, and the error stays until closed", async () => {
  const { rerender } = await render(banners(1, "Ошибка"));
  vi.advanceTimersByTime(2000);
  pointer("pointerover", "mouse");
  await rerender(banners(2, "Ошибка"));
  pointer("pointerover", "touch");
  await rerender(banners(2, "Ошибка"));
  expectDismissalAfter(5000, 2);
  closeButton("Закрыть ошибку").click();
  expect(dismissed).toHaveBeenLastCalledWith("error");
});

// The new portal target mounts the toast anew, which loses the hover, but the time left is kept
// above it: 5000 less 1000 gives 4000.
test("banners follow into full screen, which ends a hold", async () => {
  const { container, rerender } = await render(banners(1));
  vi.advanceTimersByTime(1000);
  pointer("pointerover", "mouse");
  await rerender(banners(1));
  vi.spyOn(document, "fullscreenElement", "get").mockReturnValue(container);
  document.dispatchEvent(new Event("fullscreenchange"));
  await rerender(banners(1));
  expect(container.contains(toast())).toBe(true);
  expectDismissalAfter(4000, 1);
});

test("an error over a dialog stands inside it, where it is read and can be closed, and the next outlives it", async () => {
  vi.useRealTimers();
  const pageWith = (hasDialog: boolean, error: string) => (
    <>
      {hasDialog && <Modal aria-label="Окно" onDismiss={() => dismissed("dialog")} />}
      {banners(1, error)}
    </>
  );
  const screen = await render(pageWith(true, "Ошибка"));
  await expect.element(page.getByRole("dialog", { name: "Окно" }).getByRole("alert")).toBeInTheDocument();
  closeButton("Закрыть ошибку").click();
  // A single call also shows that the click on the error didn't dismiss the dialog around it.
  expect(dismissed).toHaveBeenCalledExactlyOnceWith("error");
  // The dialog leaves in the same render that brings the new error, so the banner must move out of
  // it to be seen.
  await screen.rerender(pageWith(false, "Другая ошибка"));
  await expect.element(page.getByText("Другая ошибка")).toBeVisible();
});
