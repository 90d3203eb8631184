// The client with reload on save, in a browser, against the sample organisation.
import { join } from "node:path";
import { parseArgs } from "node:util";
import { createServer } from "vite";
import { startMessengerServer } from "../platform/messenger/server.ts";
import { ROOT } from "./buildClient.ts";
import { hasDisplay, interrupted, printHowToSignIn } from "./sampleServer.ts";

const { values: options } = parseArgs({
  options: { port: { type: "string", default: "5173" }, open: { type: "boolean", default: true } },
  allowNegative: true,
});

const messenger = await startMessengerServer({ answers: true });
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
