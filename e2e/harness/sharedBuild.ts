import type { TestProject } from "vitest/node";
import { obtainClientBuild } from "./clientBuild.ts";

declare module "vitest" {
  interface ProvidedContext {
    clientDir: string;
  }
}

/** One build of the client for all whole-flow tests of a run. */
export default async function shareBuild(project: TestProject): Promise<() => Promise<void>> {
  const build = await obtainClientBuild();
  project.provide("clientDir", build.dir);
  return build.remove;
}
