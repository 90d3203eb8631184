// Loaded with the first effect, and so are the model and its runtime.
import {
  BackgroundProcessor,
  type BackgroundProcessorWrapper,
  type BackgroundTransformer,
  type SwitchBackgroundProcessorOptions,
} from "@livekit/track-processors";
import type { Track, TrackProcessor } from "livekit-client";
import { keepRenderingWhileHidden } from "./hiddenFrames.ts";

export interface SwitchableProcessor extends TrackProcessor<Track.Kind.Video> {
  switchTo(options: SwitchBackgroundProcessorOptions): Promise<void>;
}

/** The build puts it beside the folder of the scripts. Without it the package would ask outside hosts. */
const SEGMENTER_FOLDER = "../segmenter";
/** About a second of video. */
const MAX_WITHHELD_FRAMES = 30;
/** Without a graphics card, one of a usual camera's frames would keep the page busy for seconds. */
const UNACCELERATED_HEIGHT = 360;

/** It blurs until it is switched. `onStalled`: frames keep coming, and none can be processed. */
export function createBackgroundProcessor(onStalled: () => void): SwitchableProcessor {
  const folder = new URL(SEGMENTER_FOLDER, import.meta.url).href;
  const isAccelerated = hasGraphicsCard();
  const processor = BackgroundProcessor({
    mode: "background-blur",
    // Only a graphics card prepares the model's shaders quickly; without one the page would hang until the call drops.
    segmenterOptions: { delegate: isAccelerated ? "GPU" : "CPU" },
    assetPaths: { tasksVisionFileSet: folder, modelAssetPath: `${folder}/selfie_segmenter.tflite` },
  });
  withholdUnprocessedFrames(processor.transformer, onStalled);
  keepRenderingWhileHidden(processor);
  if (!isAccelerated) sparePage(processor);
  return processor;
}

/** The browser's own `failIfMajorPerformanceCaveat` lets a graphics card through that is only imitated. */
function hasGraphicsCard(): boolean {
  const graphics = document.createElement("canvas").getContext("webgl2");
  const names = graphics?.getExtension("WEBGL_debug_renderer_info");
  const renderer = String(names && graphics?.getParameter(names.UNMASKED_RENDERER_WEBGL));
  // A page may hold only a few of these.
  graphics?.getExtension("WEBGL_lose_context")?.loseContext();
  return !/swiftshader|llvmpipe|softpipe|basic render/i.test(renderer);
}

/** The effect works in the page, which has a call to hold: it takes small frames, and rests as long as each took. */
function sparePage(processor: BackgroundProcessorWrapper): void {
  const { transformer } = processor;
  const init = processor.init.bind(processor);
  processor.init = async (options) => {
    const { width = 0, height = 0 } = options.track.getSettings();
    const scale = UNACCELERATED_HEIGHT / height;
    if (scale < 1) {
      const smaller = { width: width * scale, height: UNACCELERATED_HEIGHT };
      await options.track.applyConstraints({ ...options.track.getConstraints(), ...smaller });
    }
    await init(options);
  };

  const transform = transformer.transform.bind(transformer);
  let restsUntil = 0;
  transformer.transform = async (frame, output) => {
    const began = performance.now();
    if (began < restsUntil) return frame.close();
    await transform(frame, output);
    restsUntil = 2 * performance.now() - began;
  };
}

/** Left alone, the package shows the room: in the first frame, after a failed segmentation, and while it shuts down. */
function withholdUnprocessedFrames(transformer: BackgroundTransformer, onStalled: () => void): void {
  const transform = transformer.transform.bind(transformer);
  let withheld = 0;

  transformer.transform = async (frame, output) => {
    transformer.isFirstFrame = false;
    transformer.segmentationResults = undefined;
    withheld++;
    const enqueue = (result: VideoFrame) => {
      if (result === frame || !transformer.segmentationResults?.categoryMask) return result.close();
      withheld = 0;
      output.enqueue(result);
    };
    await transform(frame, { enqueue } as TransformStreamDefaultController<VideoFrame>);
    if (withheld === MAX_WITHHELD_FRAMES) onStalled();
  };
}
