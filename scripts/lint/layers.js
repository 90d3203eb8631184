// A folder of the client uses only itself and the folders that stand before it here.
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
  function checkPath(node) {
    if (node?.value?.startsWith?.(".")) check(node, resolve(dirname(context.filename), node.value));
  }

  return {
    "ImportDeclaration, ImportExpression, ExportNamedDeclaration, ExportAllDeclaration": (node) =>
      checkPath(node.source),
    TSModuleDeclaration: (node) => checkPath(node.id),
    "MemberExpression[property.name='do']"({ parent }) {
      const names = parent.property ? [parent.property] : (parent.id?.properties ?? []).map(({ key }) => key);
      for (const name of names) check(name, subjectFiles.get(name.name));
    },
  };
}

export default { meta: { name: "house" }, rules: { layers: { create } } };
