// The floor of the bridge, in a process of its own: it hands each request to the server on the given port, and no more.
import { once } from "node:events";
import { createServer, request as ask } from "node:http";
import type { AddressInfo } from "node:net";

const port = Number(process.argv[2]);

const proxy = createServer({ keepAliveTimeout: 120_000 }, (request, reply) => {
  const { url: path, method, headers } = request;
  const forwarded = ask({ host: "127.0.0.1", port, path, method, headers }, (answer) => {
    answer.pipe(reply.writeHead(answer.statusCode ?? 502, answer.headers));
  });
  request.pipe(forwarded.on("error", () => reply.destroy()));
});
await once(proxy.listen(0, "127.0.0.1"), "listening");
process.send?.((proxy.address() as AddressInfo).port);
process.on("disconnect", () => process.exit());
