import { describe, expect, test, vi } from "vitest";
import { app } from "../testing/fakeShell.ts";
import { launchShown } from "../testing/launchHost.ts";
import { scrubSentryEvent } from "./scrubSentryEvent.ts";

const scrub = (event: object) => scrubSentryEvent(event, ["index-a1.js"]);

describe("an event", () => {
  test("keeps nothing that was written freely, wherever it stands", () => {
    const secret = "SECRET";
    const everywhere = (...keys: string[]) => Object.fromEntries([...keys, "unknown"].map((key) => [key, secret]));
    const frame = everywhere("filename", "function", "abs_path", "lineno", "colno", "in_app", "vars");
    const scrubbed = scrub({
      ...everywhere("event_id", "timestamp", "level", "platform", "environment", "message", "user", "server_name"),
      release: `ru.velmo.messenger.desktop@1 ${secret}`,
      fingerprint: [secret],
      tags: everywhere("desktop_platform", "process_type", "is_packaged", "event.process"),
      contexts: {
        device: { name: secret },
        desktop_process_failure: everywhere("event_type", "reason", "exit_code"),
        desktop_renderer_state: everywhere("event_type"),
      },
      breadcrumbs: [{ ...everywhere("level", "message", "data"), category: `app.${secret}` }],
      exception: {
        values: [
          {
            ...everywhere("type", "value", "module"),
            mechanism: everywhere("type", "handled", "exception_id", "data"),
            stacktrace: { frames: [frame], frames_omitted: [secret, 1] },
          },
        ],
      },
    });
    expect(JSON.stringify(scrubbed)).not.toMatch(/secret/i);
    expect(scrubbed?.exception?.values).toMatchObject([{ type: "Error", value: "Error" }]);
  });

  test("keeps what tells where it happened, the newest of each list", () => {
    const frames = Array.from({ length: 130 }, (_, lineno) => ({ lineno }));
    const kept = {
      event_id: "a".repeat(32),
      level: "fatal",
      release: "ru.velmo.messenger.desktop@1.2.3",
      environment: "production",
    };
    const scrubbed = scrub({
      ...kept,
      exception: { values: Array.from({ length: 15 }, () => ({ type: "TypeError", stacktrace: { frames } })) },
      breadcrumbs: ["updater", "console"].flatMap((category) => Array.from({ length: 60 }, () => ({ category }))),
    });
    expect(scrubbed).toMatchObject({
      ...kept,
      exception: { values: Array(10).fill({ value: "TypeError", stacktrace: { frames: frames.slice(30) } }) },
      breadcrumbs: Array(50).fill({ category: "updater.state" }),
    });
  });

  test.each([
    ["app://renderer/assets/index-a1.js?user=anna", "app://renderer/assets/index-a1.js"],
    [String.raw`C:\Users\anna\Velmo\resources\app.asar\host\main.js`, "app:///host/main.js"],
    ["app:///host/preload.cjs", "app:///host/preload.cjs"],
    ["node:events", "node:events"],
    ["app://renderer/assets/anna.js", "[REDACTED_STACK_FILENAME]"],
    ["app://renderer/assets/anna/index-a1.js", "[REDACTED_STACK_FILENAME]"],
    ["/opt/app.asar/anna.js", "[REDACTED_STACK_FILENAME]"],
    ["/home/anna/host/main.js", "[REDACTED_STACK_FILENAME]"],
  ])("names the file %s as %s", (filename, expected) => {
    const scrubbed = scrub({ exception: { values: [{ stacktrace: { frames: [{ filename }] } }] } });
    expect(scrubbed?.exception?.values[0]?.stacktrace?.frames).toEqual([{ filename: expected }]);
  });

  test("of a native crash says which process ended, unless it was the host", () => {
    const contexts = { electron: { details: { exitCode: 5 } } };
    const native = (process: string) =>
      scrub({ platform: "native", contexts, tags: { "event.process": process, "exit.reason": "oom" } });
    expect(native("renderer")).toMatchObject({
      message: "Desktop renderer terminated unexpectedly",
      fingerprint: undefined,
      contexts: { desktop_process_failure: { event_type: "renderer_gone", reason: "oom", exit_code: 5 } },
    });
    expect(native("browser")).toMatchObject({ contexts: undefined, tags: { process_type: "main" } });
  });
});

describe("the host", () => {
  const env = { VELMO_DESKTOP_SENTRY_DSN: "https://key@errors.example/1", VELMO_DESKTOP_LIFECYCLE_ENABLED: "1" };

  test("reports lost processes and hangs to the service and to the server, but no clean exit", async () => {
    const { main, bridge, crashClient, fetch } = await launchShown({ isPackaged: true, env });
    fetch.mockResolvedValue(new Response());
    await bridge.setAuthToken("token");
    for (const reason of ["clean-exit", "crashed"])
      app.emit("child-process-gone", {}, { type: "GPU", reason, exitCode: 1 });
    for (const event of ["unresponsive", "responsive"]) main.webContents.emit(event);
    await vi.advanceTimersByTimeAsync(0);

    expect(crashClient.captureMessage.mock.calls.map(([event]) => scrub(event)?.fingerprint)).toEqual([
      ["desktop-process-failure", "child_process_gone", "gpu", "crashed"],
      ["desktop-renderer-unresponsive"],
    ]);
    expect(fetch.mock.calls.flatMap(([, init]) => JSON.parse(String(init?.body)).events)).toMatchObject(
      ["launch_started", "child_process_gone", "renderer_unresponsive", "renderer_responsive"].map((event_type) => ({
        event_type,
      })),
    );
  });

  test.each([
    ["a development build", { env }],
    ["room mode", { env, isPackaged: true, files: { "room-mode.json": '{"active":true}' } }],
  ])("starts no crash client in %s", async (_where, options) => {
    expect((await launchShown(options)).services.startCrashClient).not.toHaveBeenCalled();
  });

  test("logs a page's warnings without the token of a failed socket, and drops its chatter", async () => {
    const { main, log } = await launchShown();
    log.lines.length = 0;
    const message = "WebSocket connection to 'wss://chat.example/api/v1/realtime?access_token=secret&after=1' failed";
    const sourceId = "http://127.0.0.1:9/api/v1/search?q=secret";
    for (const level of ["info", "warning"]) main.webContents.emit("console-message", { level, message, sourceId });
    expect(log.lines).toEqual([expect.stringMatching(/^warn \[renderer:main\] .*realtime\?\[REDACTED\]' failed/)]);
    expect(log.lines.join()).not.toContain("secret");
  });
});
