import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import { buildClient } from "../../scripts/buildClient.ts";
import { test } from "./fixtures.ts";

/** Tests on a client of their own, for what the usual build has switched off or on. One build serves a file. */
export function builtWith(settings: Record<string, string>) {
  const own = test.extend<{ ownClientDir: string }>({
    ownClientDir: [
      // oxlint-disable-next-line no-empty-pattern -- the runner reads a fixture's needs from this pattern
      async ({}, provide) => {
        const clientDir = await mkdtemp(join(tmpdir(), "velmo-client-"));
        for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
        try {
          await buildClient(clientDir);
        } finally {
          vi.unstubAllEnvs();
        }
        await provide(clientDir);
        await rm(clientDir, { recursive: true, force: true });
      },
      { scope: "file" },
    ],
  });
  return own.extend({ serverOptions: ({ ownClientDir }, provide) => provide({ clientDir: ownClientDir }) });
}
