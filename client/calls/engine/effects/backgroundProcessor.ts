// Loaded with the first effect, and so are the model and its runtime.
import {
  BackgroundProcessor,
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

/** It blurs until it is switched. `onStalled`: frames keep coming, and none can be processed. */
export function createBackgroundProcessor(onStalled: () => void): SwitchableProcessor {
  const folder = new URL(SEGMENTER_FOLDER, import.meta.url).href;
  const processor = BackgroundProcessor({
    mode: "background-blur",
    assetPaths: { tasksVisionFileSet: folder, modelAssetPath: `${folder}/selfie_segmenter.tflite` },
  });
  withholdUnprocessedFrames(processor.transformer, onStalled);
  keepRenderingWhileHidden(processor);
  return processor;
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
