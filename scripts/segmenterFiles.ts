import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Plugin } from "vite";
import { withInputScale } from "./segmenterModel.ts";

/** The client finds this folder beside the one of its scripts. */
const FOLDER = "segmenter";

const packaged = (path: string) => readFileSync(join(import.meta.dirname, "../node_modules/@mediapipe", path));

/** The runtime finds its files by these names. Every browser that the client supports takes the build with SIMD. */
const FILES = [
  {
    name: "vision_wasm_internal.js",
    type: "text/javascript",
    read: () => packaged("tasks-vision/wasm/vision_wasm_internal.js"),
  },
  {
    name: "vision_wasm_internal.wasm",
    type: "application/wasm",
    read: () => packaged("tasks-vision/wasm/vision_wasm_internal.wasm"),
  },
  {
    name: "selfie_segmenter.tflite",
    type: "application/octet-stream",
    read: () => withInputScale(packaged("selfie_segmentation/selfie_segmentation.tflite")),
  },
];

/** Ships what tells a person from their background, so that video effects need no outside host. */
export function segmenterFiles(): Plugin {
  return {
    name: "segmenter-files",
    generateBundle() {
      for (const { name, read } of FILES)
        this.emitFile({ type: "asset", fileName: `${FOLDER}/${name}`, source: read() });
    },
    configureServer({ middlewares }) {
      middlewares.use(({ url }, response, next) => {
        const file = FILES.find(({ name }) => url?.endsWith(`/${FOLDER}/${name}`));
        if (file) response.setHeader("Content-Type", file.type).end(file.read());
        else next();
      });
    },
  };
}
