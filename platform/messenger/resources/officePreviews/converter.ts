/*
 * Hands out conversions by file key from a small store of promises, and starts a worker for a key
 * that is not there. The map's insertion order serves as the order of use, and a chain of promises
 * holds a new worker back until the one before has settled. Outcomes other than ready are passed
 * on but not kept, so the next request tries again.
 */
import { once } from "node:events";
import { join } from "node:path";
import { Worker } from "node:worker_threads";
import type { Messenger } from "../../messenger.ts";
import type { OfficeKind, StoredFile } from "../../organisation.ts";
import { BROKEN, TOO_LARGE, type Conversion } from "./safeCopy.ts";

export type Converter = (file: StoredFile, kind: OfficeKind) => Promise<Conversion>;

const KEPT_COPIES = 8;
const TIME_LIMIT_MS = 90_000;
const MEMORY_LIMIT_MB = 1024;

/**
 * Converts one file at a time, each in a thread of its own with limited time and memory. The copies last used stay in
 * memory; any other, also after a restart, is made again when somebody opens it.
 */
export function createConverter({ files, closing }: Messenger): Converter {
  const kept = new Map<string, Promise<Conversion>>();
  let last = Promise.resolve<Conversion>(BROKEN);

  async function convert(file: StoredFile, kind: OfficeKind): Promise<Conversion> {
    if (closing.aborted) return BROKEN;
    // The clock starts when the file's turn comes; waiting behind others does not count.
    const deadline = AbortSignal.timeout(TIME_LIMIT_MS);
    const worker = new Worker(join(import.meta.dirname, "conversion/worker.ts"), {
      workerData: { path: files.pathOf(file), kind },
      execArgv: [],
      resourceLimits: { maxOldGenerationSizeMb: MEMORY_LIMIT_MB },
    });
    try {
      const [conversion] = await once(worker, "message", { signal: AbortSignal.any([closing, deadline]) });
      return conversion as Conversion;
    } catch (error) {
      // The abort only ends the waiting, so the thread itself has to be stopped here.
      void worker.terminate();
      if (deadline.aborted || (error as NodeJS.ErrnoException).code === "ERR_WORKER_OUT_OF_MEMORY") return TOO_LARGE;
      if (!closing.aborted) console.warn(`The messenger server made no preview of ${file.name}: ${String(error)}`);
      return BROKEN;
    }
  }

  return async (file, kind) => {
    const key = file.fileKey;
    // Since the promise is kept and not its result, a second request during the work shares it.
    const conversion = kept.get(key) ?? (last = last.then(() => convert(file, kind)));
    kept.delete(key);
    kept.set(key, conversion);
    // With nine keys the slice holds the first one, with eight or fewer it is empty.
    for (const oldest of [...kept.keys()].slice(0, -KEPT_COPIES)) kept.delete(oldest);
    const outcome = await conversion;
    if (outcome.status !== "ready") kept.delete(key);
    return outcome;
  };
}
