// The door of every npm command. It may run on an old Node with nothing installed, so it is plain JavaScript:
// it installs what is missing, then starts the command's script with the Node that came with the packages.
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const modules = join(root, "node_modules");
const [command, ...commandArguments] = process.argv.slice(2);

if (commandArguments.includes("--help")) help();
installPackages();
const node = findNode();
const child = spawn(node, [join(root, "scripts", `${command}.ts`), ...commandArguments], {
  cwd: root,
  stdio: "inherit",
  env: { ...process.env, PATH: [dirname(node), join(modules, ".bin"), process.env.PATH].join(delimiter) },
});
// Stay until the script has ended everything it started.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => child.kill(signal));
child.on("exit", (code) => process.exit(code ?? 1));

/** The comment at the head of each script. */
function help() {
  const [head] = /^(\/\/.*\n)+/.exec(readFileSync(join(root, "scripts", `${command}.ts`), "utf8"));
  console.log(head.replace(/^\/\/ ?/gm, ""));
  process.exit();
}

function installPackages() {
  const stamp = join(modules, ".installed");
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;

  console.log("Installing packages…");
  // `npm ci` begins by deleting node_modules, where the Node that runs this file may lie.
  const install = existsSync(modules) ? "install --no-save" : "ci";
  const { status } = spawnSync(`npm ${install} --include=dev --include=optional --loglevel=error`, {
    cwd: root,
    stdio: "inherit",
    shell: true,
  });
  if (status !== 0)
    fail("The packages could not be installed. Check the connection to the npm registry and try again.");
  writeFileSync(stamp, wanted);
}

function findNode() {
  const { optionalDependencies } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));
  const program = process.platform === "win32" ? "node.exe" : "node";
  const installed = Object.keys(optionalDependencies)
    .map((name) => join(modules, name, "bin", program))
    .find((path) => existsSync(path));
  if (installed) return installed;
  if (Number.parseInt(process.versions.node, 10) >= 24) return process.execPath;
  return fail(`npm has no Node.js 24 for ${process.platform}-${process.arch}. Install it and try again.`);
}

function fail(text) {
  console.error(text);
  process.exit(1);
}
