import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { contentSecurityPolicy } from "./scripts/contentSecurityPolicy.ts";
import { emojiTable } from "./scripts/emojiTable.ts";
import { licenceNotices } from "./scripts/licenceNotices.ts";
import { segmenterFiles } from "./scripts/segmenterFiles.ts";
import { withoutEditorExtensions } from "./scripts/withoutEditorExtensions.ts";

process.loadEnvFile(`${import.meta.dirname}/build-settings.env`);
// A switch is on only for "true", in any case. The client compares it with exactly "true" or "false".
for (const [name, value = ""] of Object.entries(process.env)) {
  if (/^VITE_(ENABLE_\w+|\w+_ENABLED)$/.test(name) && value.trim())
    process.env[name] = String(/^\s*true\s*$/i.test(value));
}

export default defineConfig({
  root: `${import.meta.dirname}/client`,
  base: "./",
  publicDir: "../resources/public",
  cacheDir: process.env.VELMO_CACHE_DIR,
  plugins: [
    // Run a second time it would make a second messenger in the page; without this a save reloads it.
    react({ exclude: [/node_modules/, /entry\/main\.tsx$/] }),
    emojiTable(),
    segmenterFiles(),
    withoutEditorExtensions(),
    licenceNotices(),
    contentSecurityPolicy(),
  ],
  build: {
    outDir: "../dist/renderer-dist",
    emptyOutDir: true,
    target: "es2024",
    // The oldest browsers that have all that the scripts use.
    cssTarget: ["chrome136", "firefox134", "safari18.2"],
    // The list of what each lazy chunk imports would be part of every start. Its styles still come before it runs.
    modulePreload: false,
    rolldownOptions: {
      // What is asked for by itself may well lie in a shared file.
      checks: { ineffectiveDynamicImport: false },
      output: {
        // Every start loads the names of all files, and hashes hardly compress: the fewer different signs the better. No
        // shorter ones are allowed for chunks.
        hashCharacters: "hex",
        chunkFileNames: "assets/[name]-[hash:7].js",
        // A page that is older than the release on the server rings as well: sounds keep their names.
        assetFileNames: ({ names: [name = ""] }) =>
          name.endsWith(".wav") ? "sounds/[name][extname]" : "assets/[name]-[hash:6][extname]",
        // What many parts share would otherwise lie in hundreds of tiny files. Only whole floors are joined: files that
        // import one another would run in the wrong order.
        codeSplitting: {
          groups: [
            { name: "start", tags: ["$initial"], priority: 2 },
            { name: "RichComposer", test: /\/composer\/RichComposer\.tsx$/, priority: 1 },
            { name: "core", test: /\/client\/(core|frame|records|runtime)\//, minShareCount: 2 },
            { name: "look", test: /\/client\/look\//, minShareCount: 2 },
          ],
        },
      },
    },
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
  },
});
