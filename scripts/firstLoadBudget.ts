import { gzipSync } from "node:zlib";
import type { Plugin, Rolldown } from "vite";

export interface FirstLoadBudget extends Plugin {
  /** After the build: whether the first load is as small as it has to be. */
  isKept(): boolean;
}

export const FIRST_LOAD_KB = 400;

/** Loaded on demand, but by every start that reaches a chat. The benchmark `firstLoad` notices one that is missing here. */
const FETCHED_BY_EVERY_START = [
  /\/client\/composer\/RichComposer\.tsx$/,
  /\/client\/look\/keyboard\/helpKeyboard\.ts$/,
];

const NEVER_AT_START = /\/node_modules\/(livekit-client|pdfjs-dist|mermaid|heic-to|emojibase-data)\//;

const LIBRARIES: [name: string, packages: RegExp][] = [
  ["(editor)", /^@?lexical|^@preact/],
  ["(React)", /^(react|scheduler|zustand)/],
  ["(Markdown)", /^(micromark|mdast|unist)/],
];

/** Prints each folder's share of the first load in gzip, or the files of the one folder named. */
export function firstLoadBudget(listedFolder?: string): FirstLoadBudget {
  let faults = ["The client was not built"];
  return {
    name: "first-load-budget",
    isKept: () => faults.length === 0,
    writeBundle(_options, bundle) {
      const chunks = startChunks(bundle);
      const styles = new Set(chunks.flatMap((chunk) => [...(chunk.viteMetadata?.importedCss ?? [])]));
      const parts = [
        ...chunks.flatMap(moduleShares),
        ...["index.html", ...styles].map((name): Share => {
          const file = bundle[name];
          return ["(styles, page)", name, file?.type === "asset" ? kilobytes(file.source) : 0];
        }),
      ];
      const total = parts.reduce((sum, [, , size]) => sum + size, 0);
      console.log(`First load: ${total.toFixed(1)} of ${FIRST_LOAD_KB} kB\n${table(parts, listedFolder)}`);

      const intruders = new Set(chunks.flatMap(({ moduleIds }) => moduleIds.map((id) => NEVER_AT_START.exec(id)?.[1])));
      faults = [...intruders].flatMap((name) => (name ? [`${name} is loaded at start`] : []));
      if (total > FIRST_LOAD_KB) faults.push(`The first load is ${(total - FIRST_LOAD_KB).toFixed(1)} kB too large`);
      for (const fault of faults) console.error(fault);
    },
  };
}

type Share = [folder: string, file: string, kilobytes: number];

function startChunks(bundle: Rolldown.OutputBundle): Rolldown.OutputChunk[] {
  const all = Object.values(bundle).filter((file) => file.type === "chunk");
  const chunks = new Set(all.filter(({ isEntry }) => isEntry));
  for (const pattern of FETCHED_BY_EVERY_START) {
    const chunk = all.find(({ moduleIds }) => moduleIds.some((id) => pattern.test(id)));
    if (!chunk) throw new Error(`No module of the client matches ${pattern}`);
    chunks.add(chunk);
  }
  // A set also visits what is added on the way.
  for (const { imports } of chunks) {
    for (const imported of all) if (imports.includes(imported.fileName)) chunks.add(imported);
  }
  return [...chunks];
}

/** A chunk is compressed whole, so its size is divided by the weight that each module has alone. */
function moduleShares({ code, modules }: Rolldown.OutputChunk): Share[] {
  const weights = Object.entries(modules).map(([id, module]) => {
    const bare = (module.code ?? "").replace(/\/\*[^]*?\*\/|^\s*\/\/.*/gm, "").replace(/\s+/g, " ");
    return { id, weight: bare.trim() ? kilobytes(bare) : 0 };
  });
  const scale = kilobytes(code) / (weights.reduce((sum, { weight }) => sum + weight, 0) || 1);
  return weights.map(({ id, weight }) => [folderOf(id), id.replace(/.*\/(client|node_modules)\//, ""), weight * scale]);
}

function folderOf(id: string): string {
  const library = /.*\/node_modules\/(.*)/.exec(id)?.[1];
  if (library) return LIBRARIES.find(([, packages]) => packages.test(library))?.[0] ?? "(other libraries)";
  return /.*\/client\/([^/]+)\//.exec(id)?.[1] ?? "(rest)";
}

function table(parts: Share[], listedFolder?: string): string {
  const sizes = new Map<string, number>();
  for (const [folder, file, size] of parts) {
    const name = listedFolder ? folder === listedFolder && size > 0 && file : folder;
    if (name) sizes.set(name, (sizes.get(name) ?? 0) + size);
  }
  const rows = [...sizes].sort(([, one], [, other]) => other - one);
  return rows.map(([name, size]) => `${size.toFixed(listedFolder ? 2 : 1).padStart(8)}  ${name}`).join("\n");
}

function kilobytes(content: string | Uint8Array): number {
  return gzipSync(content).length / 1000;
}
