// The built messenger with the sample organisation. `--people 2` opens a window for a second person.
import { parseArgs } from "node:util";
import { startMessengerServer, type MessengerServer } from "../platform/messenger/server.ts";
import { buildClient } from "./buildClient.ts";
import { prepareDesktop } from "./desktop.ts";
import { hasDisplay, interrupted, localFolder, printHowToSignIn } from "./sampleServer.ts";

// The port is part of the origin that a session is stored under, so it is the same at every start.
const { values: options } = parseArgs({
  options: { port: { type: "string", default: "4870" }, people: { type: "string", default: "1" } },
});

console.log("Building…");
const clientDir = await buildClient();
const server = await startServer(Number(options.port));
const stopped = interrupted();
try {
  const windows = await openWindows(server.origin, Math.max(Number(options.people) || 1, 1));
  printHowToSignIn(server.port);
  await (windows.length > 0 ? Promise.race([stopped, Promise.all(windows.map(({ exited }) => exited))]) : stopped);
  await Promise.all(windows.map((window) => window.stop()));
} finally {
  await server.close();
}
process.exit(0);

async function startServer(port: number): Promise<MessengerServer> {
  try {
    return await startMessengerServer({ port, clientDir, stateFile: `${localFolder()}/messenger.state` });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    console.error(
      `Port ${port} is taken, perhaps by another start. End that one, or run: npm start -- --port ${port + 1}`,
    );
    process.exit(1);
  }
}

async function openWindows(serverOrigin: string, people: number) {
  if (!hasDisplay()) return [];
  const desktop = await prepareDesktop({ clientDir });
  if (!desktop) {
    console.log("Neither the desktop shell nor a Chromium was found: open the address below in a browser.");
    return [];
  }
  return Array.from({ length: people }, (_, index) =>
    desktop.open({ serverOrigin, profileDir: localFolder(`person-${index + 1}`), seat: `${index + 1}/${people}` }),
  );
}
