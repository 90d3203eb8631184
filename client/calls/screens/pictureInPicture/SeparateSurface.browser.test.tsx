import { RemoteVideoTrack } from "livekit-client";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import "../../../look/base.css";
import { SeparateSurface } from "./SeparateSurface.ts";
import { SeparateWindowPrompt } from "./SeparateWindowPrompt.tsx";

afterEach(() => void vi.unstubAllGlobals());

async function movingPicture(): Promise<RemoteVideoTrack> {
  const canvas = document.createElement("canvas");
  const drawing = setInterval(() => canvas.getContext("2d")?.fillRect(0, 0, 9, 9), 30);
  onTestFinished(() => clearInterval(drawing));
  const [picture] = canvas.captureStream().getTracks();
  if (!picture) throw new Error("A canvas gave no picture");
  // As in a call, where it is on the stage before anyone wants it elsewhere. A busy browser needs seconds to begin.
  await Object.assign(document.createElement("video"), { srcObject: new MediaStream([picture]), muted: true }).play();
  return new RemoteVideoTrack(picture, "camera", {} as RTCRtpReceiver);
}

test("a window that is granted after the call has ended is closed at once", async () => {
  const granted = Promise.withResolvers<object>();
  vi.stubGlobal("documentPictureInPicture", { requestWindow: () => granted.promise });
  const surface = new SeparateSurface();
  const opening = surface.openPictureInPicture();
  expect(await surface.openPictureInPicture()).toBe(false);

  surface.closePictureInPicture();
  const late = { document: document.implementation.createHTMLDocument(), close: vi.fn() };
  granted.resolve(late);
  expect(await opening).toBe(false);
  expect(late.close).toHaveBeenCalled();
  expect(surface.shown.getState().state).toBe("closed");
});

test("when the window is refused the video floats instead, through a change of speaker, while there is one", async () => {
  vi.stubGlobal("documentPictureInPicture", { requestWindow: () => Promise.reject(new Error("refused")) });
  const surface = new SeparateSurface();
  onTestFinished(surface.closePictureInPicture);
  const state = () => surface.shown.getState().state;
  await render(<SeparateWindowPrompt onOpen={surface.openPictureInPicture} onDismiss={() => {}} />);
  const open = page.getByRole("button", { name: "Открыть окно" });

  await open.click();
  await expect.element(page.getByText(/^Браузер не разрешил/)).toBeVisible();
  surface.setSource(await movingPicture());
  await open.click();
  await expect.poll(state).toBe("video");

  surface.setSource(await movingPicture());
  await (document.pictureInPictureElement as HTMLVideoElement).play();
  expect(state()).toBe("video");
  surface.setSource(null);
  await expect.poll(state).toBe("closed");
});
