import { expect, onTestFinished, test, vi } from "vitest";
import type { HostFetch } from "../hostState.ts";
import { DISCOVERY, SERVER } from "../testing/testHost.ts";
import { discoverServer } from "./discoverServer.ts";
import { normalizeOrigin } from "./serverAddress.ts";

const [NO_ADDRESS, NOT_BARE] = ["Введите HTTPS-адрес сервера.", "Введите HTTPS-адрес без пути, параметров и пароля."];

test.each([
  [" Chat.Example:443 ", true, "https://chat.example"],
  ["https://chat.example:8443/", true, "https://chat.example:8443"],
  ["localhost:8080", true, "https://localhost:8080"],
  ["localhost:8080", false, "http://localhost:8080"],
  ["http://[::1]:80", false, "http://[::1]"],
  ["http://127.0.0.1:8080", true, NOT_BARE],
  ["http://chat.example", false, NOT_BARE],
  ["http://127.attacker.example", false, NOT_BARE],
  ["chat.example/path", true, NOT_BARE],
  ["chat.example?a", true, NOT_BARE],
  ["user@chat.example", true, NOT_BARE],
  ["chat .example", true, NO_ADDRESS],
  ["//chat.example", true, NO_ADDRESS],
  ["chat.example\\@other.example", true, NO_ADDRESS],
  ["", true, NO_ADDRESS],
])("the address «%s» (packaged: %s) gives %s", (address, isPackaged, outcome) => {
  const normalize = () => normalizeOrigin(address, { isPackaged });
  if (outcome.startsWith("http")) expect(normalize()).toBe(outcome);
  else expect(normalize).toThrow(outcome);
});

const discover = (fetch: HostFetch) => discoverServer("chat.example", fetch, { isPackaged: true });
const json = (body: string, headers = {}) =>
  new Response(body, { headers: { "content-type": "application/json", ...headers } });
const document = (change: object) => Response.json({ ...DISCOVERY, ...change });
const status = (code: number) => new Response(null, { status: code });

test("a document of exactly the largest size becomes a tidy record", async () => {
  const untidy = JSON.stringify({
    ...DISCOVERY,
    display_name: " N ",
    auth: { ...DISCOVERY.auth, methods: ["otp", "otp"] },
  });
  expect(await discover(async () => json(untidy.padEnd(65_536)))).toEqual({ ...SERVER, displayName: "N" });
});

test.each<[string, Response | Error, RegExp]>([
  ["a web page", new Response("<html>", { headers: { "content-type": "text/html" } }), /не найден совместимый/],
  ["broken JSON", json("{"), /не найден совместимый/],
  ["a declared excess", json(JSON.stringify(DISCOVERY), { "content-length": "65537" }), /не найден совместимый/],
  ["an undeclared excess", json(JSON.stringify(DISCOVERY).padEnd(65_537)), /не найден совместимый/],
  ["an id in capitals", document({ instance_id: SERVER.instanceId.toUpperCase() }), /совместимый протокол/],
  ["the zero id", document({ instance_id: "00000000-0000-0000-0000-000000000000" }), /совместимый протокол/],
  ["too long a name", document({ display_name: "я".repeat(129) }), /совместимый протокол/],
  ["17 methods", document({ auth: { ...DISCOVERY.auth, methods: Array(17).fill("otp") } }), /совместимый протокол/],
  ["a newer API", document({ api_version: 2 }), /совместимый протокол/],
  ["status 429", status(429), /Слишком много проверок/],
  ["status 503", status(503), /временно недоступен/],
  ["status 403", status(403), /запретил проверку/],
  ["a bad certificate", new Error("net::ERR_CERT_DATE_INVALID"), /защищённое HTTPS-соединение/],
  ["no route", new Error("net::ERR_NAME_NOT_RESOLVED"), /Не удалось проверить сервер/],
])("%s is explained to the user", async (_case, answer, message) => {
  await expect(
    discover(() => (answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer))),
  ).rejects.toThrow(message);
});

test("the time limit covers a body that never ends", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const outcome = discover(async (_url, init) => {
    const body = new ReadableStream({
      start: (stream) => init?.signal?.addEventListener("abort", () => stream.error()),
    });
    return new Response(body, { headers: { "content-type": "application/json" } });
  }).catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await outcome).toMatchObject({ code: "server_timeout" });
});
