import { join } from "node:path";
import type { Plugin } from "vite";

/** The editor's packages bring a way to build it from extensions, which the composer does not use: 4 kB of every start. */
export function withoutEditorExtensions(): Plugin {
  return {
    name: "without-editor-extensions",
    config: () => ({
      resolve: {
        alias: [
          {
            find: /^@lexical\/extension\/(signals|namedSignals|getPeerDependencyFromEditor|getExtensionDependency)$/,
            replacement: join(import.meta.dirname, "../client/composer/noExtensions.ts"),
          },
        ],
      },
    }),
  };
}
