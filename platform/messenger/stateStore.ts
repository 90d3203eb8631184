import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { deserialize, serialize } from "node:v8";
import { openFileStore, type FileStore } from "./fileStore.ts";

export interface StateStore {
  /** The state of this name: the saved one, else a new one. Plain data, maps and sets; change it in place. */
  keep<T extends object>(name: string, initial: () => T): T;
  /** Asks for a save soon. Requests that may change something do so by themselves. */
  changed(): void;
  flush(): void;
  files: FileStore;
}

type States = Map<string, object>;

/** Raise it when stored records change their form: older files are then set aside. */
const FORMAT = 2;
const SAVE_DELAY_MS = 300;

/** Without a file the state lives in memory only. */
export function openStateStore(file: string | undefined): StateStore {
  const states = file && existsSync(file) ? load(file) : new Map<string, object>();
  const files = openFileStore(file);
  if (states.size > 0) files.sweep(states.values());
  let pendingSave: NodeJS.Timeout | undefined;

  function flush(): void {
    clearTimeout(pendingSave);
    pendingSave = undefined;
    if (!file) return;
    try {
      save(file, states);
    } catch (error) {
      console.error(`The messenger server could not save ${file}`, error);
    }
  }

  return {
    keep<T extends object>(name: string, initial: () => T): T {
      if (!states.has(name)) states.set(name, initial());
      return states.get(name) as T;
    },
    changed() {
      if (file) pendingSave ??= setTimeout(flush, SAVE_DELAY_MS);
    },
    flush,
    files,
  };
}

function load(file: string): States {
  const bytes = readFileSync(file);
  try {
    const saved = deserialize(bytes) as { format: number; states: States };
    if (saved.format !== FORMAT) throw new Error(`it has format ${saved.format}`);
    return saved.states;
  } catch (error) {
    renameSync(file, `${file}.old`);
    console.warn(`The messenger server starts afresh and keeps ${file} as ${file}.old: ${String(error)}`);
    return new Map();
  }
}

function save(file: string, states: States): void {
  const draft = `${file}.${process.pid}.tmp`;
  mkdirSync(dirname(file), { recursive: true });
  // The file holds the signing key and refresh tokens.
  writeFileSync(draft, serialize({ format: FORMAT, states }), { mode: 0o600 });
  renameSync(draft, file);
}
