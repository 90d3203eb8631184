// npm start -- [options]
//
// Builds the messenger, starts a local server with a sample organisation, and opens a window.
//
//   --people N   a window for each of N people, side by side (1)
//   --port N     the local server's port (4870)
//
// VELMO_SHELL=stand-in does without Electron; VELMO_CHROMIUM names the browser that then shows the windows.
// VELMO_MEDIA_URL, VELMO_MEDIA_KEY and VELMO_MEDIA_SECRET name a LiveKit server that carries the calls.
// Sessions and messages stay in .local/. Delete that folder to start afresh.
import { parseArgs } from "node:util";
import { startMessengerServer, type MessengerServer } from "../platform/messenger/server.ts";
import { messageOf } from "../shared/untrusted.ts";
import { buildClient } from "./buildClient.ts";
import { closedByUser, prepareDesktop } from "./desktop.ts";
import { hasDisplay, interrupted, localFolder, printHowToSignIn } from "./sampleServer.ts";

// The port is part of the origin that a session is stored under, so it is the same at every start.
const USUAL_PORT = "4870";

const options = readOptions();
// Two starts at a time have two ports. Neither writes over the messages of the other, or takes its windows.
const ownFolder = options.port === Number(USUAL_PORT) ? "" : `port-${options.port}`;
console.log("Building…");
const clientDir = await buildClient();
const server = await startServer(options.port);
const stopped = interrupted();
try {
  const windows = await openWindows(server.origin, options.people);
  printHowToSignIn(server.port);
  if (windows.length > 0 && (await Promise.race([stopped, closedByUser(windows)])) === false) {
    console.log("\nThe window could not be shown, or has failed. The server goes on: open the messenger in a browser.");
    printHowToSignIn(server.port);
    await stopped;
  }
  if (windows.length === 0) await stopped;
  await Promise.all(windows.map((window) => window.stop()));
} finally {
  await server.close();
}
process.exit(0);

function readOptions(): { port: number; people: number } {
  try {
    const { values } = parseArgs({
      options: {
        port: { type: "string", default: USUAL_PORT },
        people: { type: "string", default: "1" },
      },
    });
    const [port, people] = [Number(values.port), Number(values.people)];
    if (!Number.isInteger(port) || port < 0 || port > 65_535) throw new Error(`${values.port} is no port.`);
    if (!Number.isInteger(people) || people < 1) throw new Error(`${values.people} is no number of people.`);
    return { port, people };
  } catch (error) {
    console.error(messageOf(error), "`npm start -- --help` lists the options.");
    process.exit(1);
  }
}

async function startServer(port: number): Promise<MessengerServer> {
  try {
    return await startMessengerServer({ port, clientDir, stateFile: `${localFolder(ownFolder)}/messenger.state` });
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
    desktop.open({
      serverOrigin,
      profileDir: localFolder(ownFolder, `person-${index + 1}`),
      seat: `${index + 1}/${people}`,
    }),
  );
}
