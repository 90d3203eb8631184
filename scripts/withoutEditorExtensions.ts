import { join } from "node:path";
import type { Plugin } from "vite";

const REPLACEMENT = join(import.meta.dirname, "../client/composer/noExtensions.ts");

/** The editor can be built from extensions and write tables. The composer does neither: 5 kB of every start. */
export function withoutEditorExtensions(): Plugin {
  return {
    name: "without-editor-extensions",
    config: () => ({
      resolve: {
        alias: [
          {
            find: /^@lexical\/extension\/(signals|namedSignals|getPeerDependencyFromEditor|getExtensionDependency)$/,
            replacement: REPLACEMENT,
          },
          { find: "markdown-table", replacement: REPLACEMENT },
        ],
      },
    }),
  };
}
