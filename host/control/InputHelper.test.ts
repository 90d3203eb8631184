import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import { expect, onTestFinished, test, vi } from "vitest";
import { InputHelper } from "./InputHelper.ts";

class FakeProgram extends EventEmitter {
  readonly stdin = new PassThrough();
  readonly stdout = new PassThrough();
  kill = vi.fn(() => this.emit("exit"));
  say = (text: string) => void this.stdout.write(text);
  asked = () => String(this.stdin.read() ?? "");
}

/** Each start gives another program, which answers only when the test makes it. */
function scripted() {
  const programs: FakeProgram[] = [];
  const failed = vi.fn();
  const helper = new InputHelper("", () => {
    const program = new FakeProgram();
    programs.push(program);
    return program;
  });
  helper.on("failure", failed);
  return { helper, programs, failed };
}

test("each answer finds its question, in any order and in any pieces", async () => {
  const { helper, programs } = scripted();
  const [first, second, third] = ["probe", "arm", "input"].map((op) => helper.request(op, { event: op }));
  const [program] = programs;
  expect(program?.asked().split("\n")[2]).toBe('{"id":3,"op":"input","event":"input"}');
  program?.say('{"id":9,"ok":true,"version":2}\n{"id":2,"ok":true,"version":2,"n":2}\n{"id":1,"ok":tr');
  expect(await second).toMatchObject({ n: 2 });
  program?.say('ue,"version":1}\n{"id":3,"ok":false,"version":2,"error":"input_denied"}\n');
  await expect(first).rejects.toThrow("helper_rejected");
  await expect(third).rejects.toThrow("input_denied");
  expect(program?.kill).not.toHaveBeenCalled();
});

test("a program that keeps silent is ended, and the next question goes to a new one", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { helper, programs, failed } = scripted();
  const settled = Promise.allSettled([helper.request("arm"), helper.request("stop")]);
  await vi.advanceTimersByTimeAsync(1500);
  const reasons = (await settled).map((result) => result.status === "rejected" && result.reason.message);
  expect(reasons).toEqual(["helper_timeout", "helper_unavailable"]);
  expect(failed).toHaveBeenCalledOnce();

  const next = helper.request("probe");
  expect(programs[1]?.asked()).toBe('{"id":3,"op":"probe"}\n');
  programs[0]?.emit("exit");
  programs[1]?.say('{"id":3,"ok":true,"version":2}\n');
  await next;
});

test.each([
  ["no line that can be read", "nonsense\n"],
  ["no end of a line", "x".repeat(65_537)],
])("a program that gives %s is ended", async (_, said) => {
  const { helper, programs } = scripted();
  const request = helper.request("probe");
  programs[0]?.say(said);
  await expect(request).rejects.toThrow("helper_unavailable");
});

test("no more than 64 questions wait, and a missing program fails the first", async () => {
  const { helper, programs } = scripted();
  const waiting = Array.from({ length: 64 }, () => helper.request("input"));
  await expect(helper.request("input")).rejects.toThrow("helper_congested");
  programs[0]?.kill();
  expect(new Set((await Promise.allSettled(waiting)).map(({ status }) => status))).toEqual(new Set(["rejected"]));
  await expect(new InputHelper("/nowhere/velmo-input").request("probe")).rejects.toThrow("helper_unavailable");
});
