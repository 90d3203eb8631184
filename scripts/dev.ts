// npm run dev -- [--port N] [--no-open]
//
// The client in a browser, reloading on save, with the sample organisation. Messages stay in .local/dev.
import { join } from "node:path";
import { parseArgs } from "node:util";
import { createServer } from "vite";
import { startMessengerServer } from "../platform/messenger/server.ts";
import { ROOT } from "./buildClient.ts";
import { hasDisplay, interrupted, localFolder, printHowToSignIn } from "./sampleServer.ts";

const { values: options } = parseArgs({
  options: { port: { type: "string", default: "5173" }, open: { type: "boolean", default: true } },
  allowNegative: true,
});

const messenger = await startMessengerServer({ answers: true, stateFile: `${localFolder("dev")}/messenger.state` });
const forward = { target: messenger.origin, ws: true };
const vite = await createServer({
  configFile: join(ROOT, "vite.config.ts"),
  server: {
    host: "127.0.0.1",
    port: Number(options.port),
    open: options.open && hasDisplay(),
    proxy: { "/api/": forward, "/v1/": forward, "/.well-known/": forward },
  },
});
await vite.listen();
printHowToSignIn(Number(new URL(vite.resolvedUrls?.local[0] ?? "").port));

await interrupted();
await Promise.all([vite.close(), messenger.close()]);
