// A text leaves the desktop application while large files are on their way. The page reaches the host through one
// address, to which the browser opens few connections, and a slow transfer holds each of them for minutes.
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { type AddressInfo, connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { startHostUnderTest } from "../../platform/electron/testing/hostUnderTest.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { startMessengerServer } from "../../platform/messenger/server.ts";
import { buildHost } from "../buildHost.ts";
import { hostEnvironment } from "../desktop.ts";
import { openMessenger, until } from "./desktopWindow.ts";
import { type Figure, type Sampler, type Stage, takeTurns } from "./measurement.ts";

const FILES = 8;
const FILE_BYTES = 30e6;
/** No file arrives while texts are measured. */
const LINE_BYTES_PER_MS = 150;
const { title, id: chatId } = CHATS.launch;

export async function measureTextBesideFiles({ clientDir }: Stage): Promise<Figure> {
  await using things = new AsyncDisposableStack();
  const scratch = things.adopt(await mkdtemp(join(tmpdir(), "velmo-files-")), (dir) =>
    rm(dir, { recursive: true, maxRetries: 5 }),
  );
  const { main } = await buildHost({ shell: "stand-in", outDir: join(scratch, "app"), clientDir });

  async function sendingBeside(files: number): Promise<Sampler> {
    const server = things.adopt(await startMessengerServer({ clientDir, answers: false }), (one) => one.close());
    const line = await openSlowLine(server.port);
    const environment = hostEnvironment(line.origin, join(scratch, String(files)));
    const host = things.adopt(startHostUnderTest(main, environment), ({ stop }) => stop());
    const page = await openMessenger(host, server, PEOPLE.pavel);
    // Every file is first written to the device.
    page.setDefaultTimeout(120_000);
    await page.locator(".chatRow", { hasText: title }).first().click();
    await page.locator(".composerRichInput:focus").waitFor();

    for (let file = 0; file < files; file++) {
      const name = `Запись ${file}.bin`;
      await page.locator(".composer").evaluate(
        (composer, [fileName, bytes]) => {
          const dataTransfer = new DataTransfer();
          dataTransfer.items.add(new File([new Uint8Array(bytes)], fileName));
          composer.dispatchEvent(new DragEvent("drop", { bubbles: true, dataTransfer }));
        },
        [name, FILE_BYTES] as const,
      );
      await page.locator(".composer").getByText(name).waitFor();
      await page.keyboard.press("Enter");
      await page.locator(".composer").getByText(name).waitFor({ state: "detached" });
    }
    await until(() => line.slowTransfers() >= Math.min(files, 4));

    return async (round) => {
      const body = `Текст ${round}`;
      await page.keyboard.insertText(body);
      const start = performance.now();
      await page.keyboard.press("Enter");
      await until(() => server.messages(chatId).at(-1)?.body === body, 1);
      return performance.now() - start;
    };
  }

  const samplers = { value: await sendingBeside(FILES), floor: await sendingBeside(0) };
  return { ...(await takeTurns(samplers, { warmUp: 5, counted: 31 })), note: `${FILES} files of 30 MB` };
}

/** Each connection has the same little speed towards the server. */
async function openSlowLine(port: number) {
  let slow = 0;
  const line = createServer((caller) => {
    let carried = 0;
    const upstream = connect(port, "127.0.0.1");
    pipeline(upstream, caller, () => {});
    pipeline(
      caller,
      async function* (chunks: AsyncIterable<Buffer>) {
        for await (const chunk of chunks) {
          yield chunk;
          if (carried < 1e6 && (carried += chunk.length) >= 1e6) slow += 1;
          await delay(chunk.length / LINE_BYTES_PER_MS);
        }
      },
      upstream,
      () => {},
    );
  });
  await once(line.listen(0, "127.0.0.1"), "listening");
  // It ends with the host, which holds its only connections.
  line.unref();
  return { origin: `http://127.0.0.1:${(line.address() as AddressInfo).port}`, slowTransfers: () => slow };
}
