import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { buildClient } from "../../scripts/buildClient.ts";

export interface ClientBuild {
  dir: string;
  /** Leaves a build alone that someone else made. */
  remove(): Promise<void>;
}

/** The built client that `VELMO_CLIENT_DIR` names, else a fresh build in a temporary folder. */
export async function obtainClientBuild(): Promise<ClientBuild> {
  const given = process.env.VELMO_CLIENT_DIR;
  if (given) return { dir: resolve(given), remove: async () => {} };

  const dir = await mkdtemp(join(tmpdir(), "velmo-client-"));
  const remove = () => rm(dir, { recursive: true, force: true });
  try {
    await buildClient(dir);
  } catch (error) {
    await remove();
    throw error;
  }
  return { dir, remove };
}
