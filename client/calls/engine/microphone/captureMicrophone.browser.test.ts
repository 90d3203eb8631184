import { expect, test } from "vitest";
import { captureMicrophone, stopStream } from "./captureMicrophone.ts";

const frames = () => document.querySelectorAll("iframe[data-velmo-microphone-capture]").length;

test("an isolated capture keeps its frame for as long as it lives, and leaves none when it fails or is given up", async () => {
  const waiting = new AbortController();
  const options = { isolated: true, signal: waiting.signal };

  const stream = await captureMicrophone({}, options);
  expect(stream.getTracks()).toMatchObject([{ readyState: "live", enabled: false }]);
  expect(frames()).toBe(1);
  stopStream(stream);
  expect(frames()).toBe(0);

  await expect(captureMicrophone({ deviceId: { exact: "unplugged" } }, options)).rejects.toBeDefined();
  expect(frames()).toBe(0);

  const givenUp = captureMicrophone({}, options);
  waiting.abort();
  await expect(givenUp).rejects.toMatchObject({ name: "AbortError" });
  await expect.poll(frames).toBe(0);
});
