// The door of every npm command. It may run on an old Node with nothing installed, so it is plain JavaScript:
// it installs what is missing, then starts the command's script with the Node that came with the packages.
import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const modules = join(root, "node_modules");
const [command, ...commandArguments] = process.argv.slice(2);

if (commandArguments.includes("--help")) help();
await installPackages();
const node = findNode();
const path = [dirname(node), join(modules, ".bin"), process.env.PATH].join(delimiter);
const script = [join(root, "scripts", `${command}.ts`), ...commandArguments];
process.exit(await run(node, script, { env: { ...process.env, PATH: path } }));

/** Stays until the program has ended everything it started. When a signal has ended it, this ends, too. */
function run(program, programArguments, options) {
  const child = spawn(program, programArguments, { cwd: root, stdio: "inherit", ...options });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"])
    process.on(signal, () => child.kill(options.killSignal ?? signal));
  return new Promise((resolve) => child.on("exit", (code) => resolve(code ?? process.exit(1))));
}

/** The comment at the head of each script. */
function help() {
  const [head] = /^(\/\/.*\n)+/.exec(readFileSync(join(root, "scripts", `${command}.ts`), "utf8"));
  console.log(head.replace(/^\/\/ ?/gm, ""));
  process.exit();
}

async function installPackages() {
  const stamp = join(modules, ".installed");
  const wanted = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;

  console.log("Installing packages…");
  // npm writes this file last. Where it is missing, an install was broken off, and `npm ci` begins afresh. Otherwise the
  // packages stay: the Node that runs this file may be one of them.
  const finished = join(modules, ".package-lock.json");
  const install = existsSync(finished) ? "install --no-save" : "ci";
  for (const file of [finished, stamp]) rmSync(file, { force: true });
  // Asked to end, npm would go on for a minute, and then delete what the next install has brought. So it is killed,
  // and "exec" leaves no shell to be killed in its place.
  const npm = process.platform === "win32" ? "npm" : "exec npm";
  const status = await run(`${npm} ${install} --include=dev --include=optional --loglevel=error`, [], {
    shell: true,
    killSignal: "SIGKILL",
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
  return fail("node_modules has no Node.js 24 for this computer. Delete that folder, or install Node.js 24.");
}

function fail(text) {
  console.error(text);
  process.exit(1);
}
