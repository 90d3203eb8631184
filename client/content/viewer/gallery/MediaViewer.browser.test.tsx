import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import "../../../look/base.css";
import { AppContext } from "../../../runtime/context.ts";
import { createAppRuntime } from "../../../runtime/runtime.ts";
import { DesktopAwareVideo } from "../../media/DesktopAwareVideo.tsx";
import { AttachmentViewerDialog } from "../AttachmentViewerDialog.tsx";
import { viewerFeature } from "../feature.ts";
import type { ViewerMediaItem } from "../viewerState.ts";

const url = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="300" height="200"/>';
const button = (name: string) => page.getByRole("button", { name, exact: false });
const stage = () => document.querySelector(".viewerBody") as HTMLElement;
const middle = () => (stage().scrollLeft + stage().clientWidth / 2) / stage().scrollWidth;

async function openGallery() {
  await page.viewport(1000, 800);
  const app = createAppRuntime([viewerFeature]);
  const items = ["a", "b"].map((id): ViewerMediaItem => ({
    attachment: { id, kind: "image", filename: id, mime_type: "image/svg+xml", size_bytes: 1, url },
    originLabel: "",
    messageId: "m",
  }));
  app.do.viewer.openViewer({ kind: "media", items, index: 0 });
  await render(
    <AppContext value={app}>
      <AttachmentViewerDialog />
    </AppContext>,
  );
}

function drag(dx: number, dy: number) {
  const [sourcePosition, targetPosition] = [
    { x: 400, y: 200 },
    { x: 400 + dx, y: 200 + dy },
  ];
  return userEvent.dragAndDrop(stage(), stage(), { sourcePosition, targetPosition });
}

test("zooming keeps the middle in place, a drag pans, and turning or stepping starts afresh", async () => {
  await openGallery();
  const wheel = (deltaY: number) => stage().dispatchEvent(new WheelEvent("wheel", { deltaY, cancelable: true }));
  for (let turn = 0; turn < 6; turn++) wheel(-100);
  await expect.element(button("Сбросить масштаб")).toHaveTextContent("400%");
  await expect.element(button("Увеличить изображение")).toBeDisabled();
  await expect.poll(() => stage().scrollHeight).toBe(4 * stage().clientHeight);
  await expect.poll(middle).toBeCloseTo(0.5, 2);

  await drag(-240, 150);
  expect(middle()).toBeCloseTo(0.5 + 240 / stage().scrollWidth, 2);
  const { scrollLeft } = stage();
  stage().focus();
  await userEvent.keyboard("{ArrowLeft}");
  await expect.poll(() => stage().scrollLeft).toBeLessThan(scrollLeft);
  await button("Повернуть изображение").click();
  await expect.element(button("Сбросить масштаб")).toHaveTextContent("100%");
  const turned = page.getByRole("img", { name: "a" }).element().getBoundingClientRect();
  expect([Math.round(turned.width), Math.round(turned.height)]).toEqual([stage().clientWidth, stage().clientHeight]);

  await button("Увеличить изображение").click();
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  await expect.element(page.getByText("2 / 2")).toBeVisible();
  await expect.element(button("Сбросить масштаб")).toHaveTextContent("100%");
});

test("a transparent picture lies on a ground of its own size, also when it is turned", async () => {
  await openGallery();
  const groundRatio = () => {
    const { width, height } = getComputedStyle(document.querySelector(".viewerPicture") as Element, "::before");
    return parseFloat(width) / parseFloat(height);
  };
  await expect.poll(groundRatio).toBeCloseTo(3 / 2);
  await button("Повернуть изображение").click();
  await expect.poll(groundRatio).toBeCloseTo(2 / 3);
});

test("a tap hides the controls and brings them back, and only a long pull closes", async () => {
  await openGallery();
  await userEvent.click(stage());
  await expect.element(button("Скачать")).not.toBeInTheDocument();
  await userEvent.click(stage());
  await expect.element(button("Скачать")).toBeVisible();

  await drag(0, 30);
  await expect.element(page.getByRole("dialog")).toBeVisible();
  await drag(0, 250);
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("two fingers enlarge a picture, and neither closes it", async () => {
  await openGallery();
  const touch = (type: string, pointerId: number, clientY: number) =>
    stage().dispatchEvent(
      new PointerEvent(type, {
        pointerId,
        clientX: 400,
        clientY,
        isPrimary: pointerId === 1,
        bubbles: true,
        buttons: 1,
      }),
    );
  touch("pointerdown", 1, 300);
  touch("pointerdown", 2, 400);
  touch("pointermove", 2, 550);
  await expect.element(button("Сбросить масштаб")).toHaveTextContent("250%");
  touch("pointerup", 1, 300);
  touch("pointermove", 2, 780);
  touch("pointerup", 2, 780);
  await expect.element(button("Сбросить масштаб")).toHaveTextContent("250%");
});

test("after a muted video the next one is silent, too", async () => {
  const nothing = () => {};
  const view = (
    <DesktopAwareVideo
      src={undefined}
      title=""
      playbackRate={1}
      initialTime={() => 0}
      onPositionChange={nothing}
      onError={nothing}
    />
  );
  const video = () => document.querySelector("video") as HTMLVideoElement;
  const { unmount } = await render(view);
  const heard = new Promise((resolve) => video().addEventListener("volumechange", resolve));
  video().muted = true;
  await heard;
  await unmount();
  await render(view);
  expect(video().muted).toBe(true);
});
