// A folder of the client uses only itself and the folders that stand before it here. Each state has one folder that
// writes it.
import { globSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve } from "node:path";

const LAYERS = [
  ["runtime", "records", "look"],
  ["core"],
  ["frame"],
  ["session"],
  ["conversations", "content"],
  ["calls/engine"],
  ["calls/state", "calls/drawing", "calls/remoteControl"],
  ["calls/screens", "composer"],
  ["chats"],
  ["thread"],
  ["conferences", "spaces"],
  ["business", "rooms"],
  ["settings"],
  ["shell"],
];

const CLIENT = join(import.meta.dirname, "../../client");
const HOST = join(import.meta.dirname, "../../host");

function placeOf(file) {
  const path = relative(CLIENT, file).replaceAll("\\", "/");
  for (const [floor, folders] of LAYERS.entries()) {
    const folder = folders.find((name) => path.startsWith(`${name}/`));
    if (folder) return { floor, folder };
  }
  return undefined;
}

/** `app.do.subject` needs no import, so a subject counts as standing in the file that declares it. */
const subjectFiles = new Map(
  globSync("**/*.ts", { cwd: CLIENT }).flatMap((name) => {
    const file = join(CLIENT, name);
    const declared = /interface Handlers \{([^}]*)\}/.exec(readFileSync(file, "utf8"))?.[1] ?? "";
    return [...declared.matchAll(/^\s*(\w+):/gm)].map(([, subject]) => [subject, file]);
  }),
);

function create(context) {
  const own = placeOf(context.filename);
  if (!own) return { Program: (node) => context.report({ node, message: "This folder is in no layer." }) };

  function check(node, file) {
    const used = file && placeOf(file);
    if (!used || used.folder === own.folder || used.floor < own.floor) return;
    context.report({ node, message: `${own.folder} may not use ${used.folder}: announce it, or offer a slot.` });
  }
  /** Names that are imported from elsewhere than this folder and those above it. */
  const foreign = new Set();
  function checkWrite(member) {
    if (member?.type === "MemberExpression" && member.property.name === "set") {
      context.report({ node: member, message: "Only its own folder writes a slice: call one of its handlers." });
    }
  }
  function checkPath(node) {
    if (node?.value?.startsWith?.(".")) check(node, resolve(dirname(context.filename), node.value));
  }

  return {
    "ImportDeclaration, ImportExpression, ExportNamedDeclaration, ExportAllDeclaration": (node) =>
      checkPath(node.source),
    TSModuleDeclaration: (node) => checkPath(node.id),
    ImportSpecifier({ local, parent }) {
      const folder = dirname(resolve(dirname(context.filename), parent.source.value));
      if (!context.filename.startsWith(join(folder, "/"))) foreign.add(local.name);
    },
    "CallExpression[callee.property.name='slice']"(node) {
      const [key] = node.arguments;
      if (!foreign.has(key?.name)) return;
      checkWrite(node.parent);
      if (node.parent.type !== "VariableDeclarator") return;
      for (const { references } of context.sourceCode.getDeclaredVariables(node.parent)) {
        for (const { identifier } of references) checkWrite(identifier.parent);
      }
    },
    "MemberExpression[property.name='do']"({ parent }) {
      const names = parent.property ? [parent.property] : (parent.id?.properties ?? []).map(({ key }) => key);
      for (const name of names) check(name, subjectFiles.get(name.name));
    },
  };
}

/** The folders that write each field of the host's state. */
const hostWriters = new Map();
for (const name of globSync("**/*.ts", { cwd: HOST, exclude: ["**/*.test.ts", "**/testing/**"] })) {
  for (const [, field] of readFileSync(join(HOST, name), "utf8").matchAll(/\bhost\.(\w+) (?:\?\?)?=\s/g)) {
    hostWriters.set(field, new Set(hostWriters.get(field)).add(dirname(name)));
  }
}

function createForHost(context) {
  return {
    "AssignmentExpression[left.object.name='host']"({ left }) {
      const folders = [...(hostWriters.get(left.property.name) ?? [])];
      if (folders.length < 2) return;
      context.report({ node: left, message: `One folder writes a field of the host: not ${folders.join(" and ")}.` });
    },
  };
}

export default { meta: { name: "house" }, rules: { layers: { create }, hostState: { create: createForHost } } };
