import { expect, test } from "vitest";
import { isRingtoneWav } from "./ringtoneWav.ts";

const ONE_SAMPLE =
  "52494646 26000000 57415645 666d7420 10000000 0100 0100 007d0000 00fa0000 0200 1000 64617461 02000000 ff7f";

test.each([
  ["one sample", ONE_SAMPLE, true],
  ["44.1 kHz", ONE_SAMPLE.replace("007d0000", "44ac0000"), false],
  ["something after the samples", `${ONE_SAMPLE} 0000`, false],
  ["no samples", ONE_SAMPLE.replace("26000000", "24000000").replace("02000000 ff7f", "00000000"), false],
])("a WAV with %s", (_, hex, accepted) => {
  expect(isRingtoneWav(Buffer.from(hex.replaceAll(" ", ""), "hex"))).toBe(accepted);
});
