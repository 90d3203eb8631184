import { dirname } from "node:path";
import { shellServices } from "./services/shellServices.ts";
import { startHost } from "./startup/startHost.ts";

for (const stream of [process.stdout, process.stderr]) {
  // The terminal that started the application may be closed long before it.
  stream.on("error", (error: NodeJS.ErrnoException) => {
    if (error.code !== "EPIPE") throw error;
  });
}

void startHost({
  appDir: dirname(import.meta.dirname),
  env: process.env,
  argv: process.argv,
  platform: process.platform,
  services: shellServices,
});
