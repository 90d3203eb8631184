import { createCipheriv, createDecipheriv, createECDH, createHash, hkdfSync } from "node:crypto";
import { expect, test } from "vitest";
import { FreshnessWindow } from "./FreshnessWindow.ts";
import { type RemoteControlInput, validInput } from "./inputs.ts";
import { createCipher, generateIdentity } from "./RemoteControlCipher.ts";
import type { RemoteControlSession } from "./session.ts";

const MOVE = { type: "move", x: 0.25, y: 1, position: 1 } as const;
const KEY = { type: "key", code: "KeyA", down: true } as const;

async function twoEnds(hostsRecord: Partial<RemoteControlSession> = {}) {
  const [controller, host] = await Promise.all([generateIdentity(), generateIdentity()]);
  const session: RemoteControlSession = {
    ...SESSION,
    controller_key: controller.publicKey,
    host_key: host.publicKey,
  };
  return {
    session,
    controller: await createCipher(session, controller, "controller"),
    host: await createCipher({ ...session, ...hostsRecord }, host, "host"),
  };
}

const SESSION = {
  id: "session-1",
  context_type: "conference",
  context_id: "meeting-1",
  room: "room",
  controller_identity: "anna:laptop",
  host_identity: "olga:desktop",
  track_sid: "TR_1",
  controller_key: "",
  state: "active",
};

test("packets are what another implementation of the same cipher makes and reads", async () => {
  const stranger = createECDH("prime256v1");
  const controllerKey = stranger.generateKeys("base64url", "uncompressed");
  const own = await generateIdentity();
  const session = { ...SESSION, controller_key: controllerKey, host_key: own.publicKey };
  const host = await createCipher(session, own, "host");

  const context = `[1,"session-1","conference","meeting-1","room","anna:laptop","olga:desktop","TR_1","${controllerKey}","${own.publicKey}"]`;
  const secret = stranger.computeSecret(own.publicKey, "base64url");
  const salt = createHash("sha256").update(context).digest();
  const keyOf = (way: string) => Buffer.from(hkdfSync("sha256", secret, salt, `velmo.remote-control.v1:${way}`, 32));
  const iv = Buffer.from("000000000000000000000001", "hex");
  const associated = (direction: string) => Buffer.from(JSON.stringify([context, direction, "reliable", 1]));

  const sealing = createCipheriv("aes-256-gcm", keyOf("controller:reliable"), iv).setAAD(associated("controller"));
  const body = Buffer.concat([sealing.update(JSON.stringify(KEY)), sealing.final(), sealing.getAuthTag()]);
  const start = '{"v":1,"id":"session-1","direction":"controller","stream":"reliable","seq":1,"body":"';
  expect(await host.open(Buffer.from(`${start}${body.toString("base64url")}"}`))).toEqual(KEY);

  const beat = { type: "heartbeat", challenge: "0123456789abcdef" } as const;
  const packet = Buffer.from(await host.seal(beat)).toString();
  expect(packet).toMatch(/^{"v":1,"id":"session-1","direction":"host","stream":"reliable","seq":1,"body":"[\w-]+"}$/);
  const sealed = Buffer.from(JSON.parse(packet).body, "base64url");
  const opening = createDecipheriv("aes-256-gcm", keyOf("host:reliable"), iv).setAAD(associated("host"));
  opening.setAuthTag(sealed.subarray(-16));
  expect(JSON.parse(`${opening.update(sealed.subarray(0, -16))}${opening.final()}`)).toEqual(beat);
});

test("each packet is opened once, in its place, and a refused one leaves the rest readable", async () => {
  const { controller, host } = await twoEnds();
  const [first, second, third] = [await controller.seal(KEY), await controller.seal(KEY), await controller.seal(KEY)];
  const moves = [await controller.seal(MOVE, "pointer"), await controller.seal(MOVE, "pointer")] as const;
  const altered = JSON.parse(Buffer.from(first).toString());
  const refused: [Uint8Array, string | RegExp][] = [
    [second, "packet_gap"],
    [Buffer.from(JSON.stringify({ ...altered, seq: 2 })), /.*/],
    [Buffer.from(JSON.stringify({ ...altered, stream: "pointer" })), /.*/],
    [Buffer.from(JSON.stringify({ ...altered, id: "session-2" })), "packet binding"],
    [await host.seal(KEY), "packet binding"],
    [Buffer.alloc(4097, " "), "invalid packet"],
  ];
  for (const [packet, reason] of refused) await expect(host.open(packet)).rejects.toThrow(reason);

  expect(await host.open(first)).toEqual(KEY);
  await expect(host.open(first)).rejects.toThrow("packet_replay");
  const twice = await Promise.allSettled([host.open(second), host.open(second)]);
  expect(twice.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  await host.open(third);
  expect(await host.open(moves[1])).toEqual(MOVE);
  await expect(host.open(moves[0])).rejects.toThrow("packet_replay");
  await expect(controller.seal(KEY, "pointer")).rejects.toThrow("invalid input");

  const late = host.seal(KEY);
  host.dispose();
  await expect(late).rejects.toThrow("disposed");
});

test("a server that tells the two ends different things, or gives away another's key, connects nobody", async () => {
  for (const field of ["context_id", "room", "controller_identity", "track_sid"]) {
    const { controller, host } = await twoEnds({ [field]: "other" });
    await expect(host.open(await controller.seal(KEY))).rejects.toThrow();
  }
  await expect(twoEnds({ host_key: (await generateIdentity()).publicKey })).rejects.toThrow("key binding mismatch");
  await expect(twoEnds({ room: "" })).rejects.toThrow("invalid session");
  await expect(twoEnds({ room: "r".repeat(257) })).rejects.toThrow("invalid session");
});

test("only what can be done with a mouse and a keyboard is an input", () => {
  const wheel = { type: "wheel", x: 0, y: 0, dx: 0, dy: 1000 };
  const button = { ...MOVE, type: "button", button: 2, down: false };
  const good = [
    MOVE,
    KEY,
    wheel,
    button,
    { type: "text", text: "\u0080".repeat(256), challenge: "any" },
    { type: "stop" },
  ];
  const bad: unknown[] = [
    [MOVE],
    null,
    { ...MOVE, x: -0.0001 },
    { ...MOVE, x: "0" },
    { ...MOVE, y: NaN },
    { ...MOVE, position: 0 },
    { ...wheel, dx: 1000.5 },
    { ...button, button: 3 },
    { ...KEY, code: "Power" },
    { ...KEY, down: 1 },
    { type: "text", text: "" },
    { type: "text", text: "a\nb" },
    { type: "text", text: "a".repeat(257) },
    { type: "release" },
    { type: "heartbeat", challenge: "0123456789abcde" },
    { type: "shell" },
  ];
  expect([...good, ...bad].filter(validInput)).toEqual(good satisfies unknown[] as RemoteControlInput[]);
});

test("a challenge serves for three seconds, and for one session", () => {
  let now = 0;
  const freshness = new FreshnessWindow(() => now);
  const challenge = freshness.issue();
  now = 2999;
  expect([freshness.accepts(challenge), freshness.accepts(undefined)]).toEqual([true, false]);
  now = 3000;
  expect(freshness.accepts(challenge)).toBe(false);
  const next = freshness.issue();
  freshness.clear();
  expect(freshness.accepts(next)).toBe(false);
});
