import { join } from "node:path";
import { build, type Plugin } from "vite";

export const ROOT = join(import.meta.dirname, "..");

/** Builds the page into `outDir` and returns that folder. */
export async function buildClient(outDir = join(ROOT, "dist/renderer-dist"), plugins: Plugin[] = []): Promise<string> {
  // Under a test runner NODE_ENV is "test", and Vite would bundle React's development build.
  const { NODE_ENV } = process.env;
  process.env.NODE_ENV = "production";
  try {
    await build({ configFile: join(ROOT, "vite.config.ts"), logLevel: "warn", build: { outDir }, plugins });
  } finally {
    if (NODE_ENV === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = NODE_ENV;
  }
  return outDir;
}
