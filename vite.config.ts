import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { licenceNotices } from "./scripts/licenceNotices.ts";

export default defineConfig({
  root: `${import.meta.dirname}/client`,
  base: "./",
  publicDir: "../resources/public",
  cacheDir: process.env.VELMO_CACHE_DIR,
  plugins: [react(), licenceNotices()],
  build: {
    outDir: "../dist/renderer-dist",
    emptyOutDir: true,
    target: "es2024",
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 4000,
  },
});
