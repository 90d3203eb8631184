/// <reference types="dom-mediacapture-transform" />
import type { BackgroundProcessorWrapper } from "@livekit/track-processors";
import { Track } from "livekit-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { mediaClient } from "../room/mediaClient.ts";
import { createBackgroundProcessor } from "./backgroundProcessor.ts";
// NASA's portrait of Eileen Collins, in the public domain.
import portraitUrl from "./testing/portrait.jpg?url";

/** On a busy machine the model takes many seconds to warm up. */
const PATIENT = { timeout: 60_000 };
const [WIDTH, HEIGHT] = [320, 180];
const FACE = [140, 70] as const;

function canvasOf(draw: (context: CanvasRenderingContext2D) => void) {
  const canvas = Object.assign(document.createElement("canvas"), { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No canvas");
  draw(context);
  return context;
}

/** A person beside a board with fine stripes, which stands for whatever must not be read. */
async function openCamera(): Promise<MediaStreamTrack> {
  const portrait = await createImageBitmap(await (await fetch(portraitUrl)).blob());
  function film(context: CanvasRenderingContext2D) {
    context.drawImage(portrait, 0, 0);
    // Stripes two pixels wide alternate from 280 on: 280 is white, 282 black. So 300 is white and
    // 302 black, the two places that describeFrame compares.
    for (let x = 280; x < WIDTH; x += 2) {
      context.fillStyle = x % 4 ? "black" : "white";
      context.fillRect(x, 0, 2, 60);
    }
  }
  const context = canvasOf(film);
  // A canvas stream delivers a frame only when the canvas is painted, so the same picture is drawn
  // again and again.
  const filming = setInterval(() => film(context), 30);
  onTestFinished(() => clearInterval(filming));
  const [capture] = context.canvas.captureStream().getVideoTracks();
  if (!capture) throw new Error("No capture");
  return capture;
}

function describeFrame(frame: VideoFrame): string {
  const context = canvasOf((target) => target.drawImage(frame, 0, 0));
  // Frames hold scarce memory, and a source may stop delivering while old ones stay open.
  frame.close();
  const pixel = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data] as [number, number, number];
  const [light, dark, face] = [pixel(300, 20), pixel(302, 20), pixel(...FACE)];
  // Blur and replacement both wipe out such fine stripes, so a strong contrast between neighbours
  // means the raw picture got through. This is asked first, because the other answers assume that
  // the background was changed.
  if (Math.abs(light[0] - dark[0]) > 100) return "the room";
  // The face is bright in red; a dark spot there means that the person was covered too.
  if (face[0] < 150) return "nobody";
  // With the stripes gone, the pixel at 300 shows the new background: much blue and little red is
  // the blue picture, anything else counts as blur.
  return light[2] > 200 && light[0] < 50 ? "the person before blue" : "the person before a blur";
}

test("the real model hides the room in every frame, and sends none when it fails", { timeout: 300_000 }, async () => {
  const track = mediaClient.wrapVideoTrack(await openCamera(), Track.Source.Camera);
  onTestFinished(() => track.stop());
  const onStalled = vi.fn<() => void>();
  const processor = createBackgroundProcessor(onStalled);
  await track.setProcessor(processor);
  const sent: string[] = [];
  // Read after setProcessor, because from then on the track's mediaStreamTrack is the processed
  // one.
  const { readable } = new MediaStreamTrackProcessor({ track: track.mediaStreamTrack as MediaStreamVideoTrack });
  void readable.pipeTo(new WritableStream({ write: (frame) => void sent.push(describeFrame(frame)) }));

  await expect.poll(() => sent.at(-1), PATIENT).toBe("the person before a blur");
  // Object.assign returns the context itself, so the fill can follow directly.
  const blue = canvasOf((context) => Object.assign(context, { fillStyle: "blue" }).fillRect(0, 0, WIDTH, HEIGHT));
  await processor.switchTo({ mode: "virtual-background", imagePath: blue.canvas.toDataURL() });
  await expect.poll(() => sent.at(-1), PATIENT).toBe("the person before blue");
  // Covers every frame up to here, including the first ones and those during the switch.
  expect(sent).not.toContain("the room");

  const { imageSegmenter } = (processor as unknown as BackgroundProcessorWrapper).transformer;
  const sentBefore = sent.length;
  // From now on each segmentation throws, as if the model had broken in the middle of a call.
  vi.spyOn(imageSegmenter as NonNullable<typeof imageSegmenter>, "segmentForVideo").mockImplementation(() => {
    throw new Error("The graphics context is lost");
  });
  await expect.poll(() => onStalled, PATIENT).toHaveBeenCalledOnce();
  // A frame or two may still have been on their way when the failure began; after that nothing may
  // go out.
  expect(sent.length - sentBefore).toBeLessThan(3);
});
