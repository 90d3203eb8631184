import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Plugin } from "vite";

/** The index page links to this file. */
const NOTICES_FILE = "licenses.txt";
const FONT_LICENCE = join(import.meta.dirname, "../client/look/fonts/LICENSE.txt");
const DRAWING_FONT_LICENCE = join(import.meta.dirname, "../client/calls/drawing/fonts/LICENSE.txt");
/** The emoji table is made from this package, which is not bundled itself. */
const EMOJI_LICENCE = join(import.meta.dirname, "../node_modules/emojibase-data/LICENSE");
/** These come inside the PDF package, under licences of their own. */
const SCAN_DECODERS = ["JBIG2", "PDFJS_JBIG2", "OPENJPEG", "PDFJS_OPENJPEG"];
const DECODER_FOLDER = join(import.meta.dirname, "../node_modules/pdfjs-dist/wasm");
/** The packages of the segmentation model and its runtime name this licence and hold no text of it. */
const APACHE_LICENCE = join(import.meta.dirname, "../node_modules/@livekit/track-processors/LICENSE");
const SEGMENTER_PACKAGES = "@mediapipe/tasks-vision, @mediapipe/selfie_segmentation (Apache-2.0)";
const SEGMENTER_CHANGE = "The model file was changed: a description of its input was added.";

/** Ships the licences of the bundled packages, which Vite collects, and that of the fonts, which are no package. */
export function licenceNotices(): Plugin {
  return {
    name: "licence-notices",
    config: () => ({ build: { license: { fileName: NOTICES_FILE } } }),
    generateBundle: {
      order: "post",
      async handler(_options, bundle) {
        const notices = bundle[NOTICES_FILE];
        if (notices?.type !== "asset") return this.error(`${NOTICES_FILE} was not generated`);
        notices.source += `\n## Fonts (OFL-1.1)\n\n${await readFile(FONT_LICENCE, "utf8")}`;
        notices.source += `\n## The font of drawings (OFL-1.1)\n\n${await readFile(DRAWING_FONT_LICENCE, "utf8")}`;
        notices.source += `\n## emojibase-data (MIT)\n\n${await readFile(EMOJI_LICENCE, "utf8")}`;
        notices.source += `\n## ${SEGMENTER_PACKAGES}\n\n${SEGMENTER_CHANGE}\n\n${await readFile(APACHE_LICENCE, "utf8")}`;
        for (const name of SCAN_DECODERS) {
          notices.source += `\n## ${name}\n\n${await readFile(join(DECODER_FOLDER, `LICENSE_${name}`), "utf8")}`;
        }
      },
    },
  };
}
