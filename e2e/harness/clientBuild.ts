import { execFile } from "node:child_process";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { promisify } from "node:util";

export interface ClientBuild {
  dir: string;
  /** Leaves a build alone that someone else made. */
  remove(): Promise<void>;
}

const PROJECT = resolve(import.meta.dirname, "../..");

/** The built client that `VELMO_CLIENT_DIR` names, else a fresh build in a temporary folder. */
export async function obtainClientBuild(): Promise<ClientBuild> {
  const given = process.env.VELMO_CLIENT_DIR;
  if (given) return { dir: resolve(given), remove: async () => {} };

  const dir = await mkdtemp(join(tmpdir(), "velmo-client-"));
  const remove = () => rm(dir, { recursive: true, force: true });
  try {
    await buildInto(dir);
  } catch (error) {
    await remove();
    throw error;
  }
  return { dir, remove };
}

/** In a process of its own: under the test runner's NODE_ENV, Vite would bundle React's development build. */
async function buildInto(outDir: string): Promise<void> {
  const script = `import { build } from "vite"; await build(${JSON.stringify({ logLevel: "error", build: { outDir } })});`;
  await promisify(execFile)(process.execPath, ["--input-type=module", "--eval", script], {
    cwd: PROJECT,
    env: { ...process.env, NODE_ENV: "production" },
  });
}
