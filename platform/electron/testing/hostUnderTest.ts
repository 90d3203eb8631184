/*
 * Starts a host with the under-test variable set and presents its message channel as an object of
 * asynchronous functions. Reading a property of the proxy gives a function, calling that sends a
 * numbered request, and the reply with the same number settles the promise. Requests may overlap,
 * since each listens for its own number.
 */
import { UNDER_TEST_VARIABLE } from "../mode.ts";
import { runOnStandIn, type StandInHost } from "../runOnStandIn.ts";
import type { ControlReply, Controls } from "./controls.ts";

export type RemoteControls = {
  [Name in keyof Controls]: (...values: Parameters<Controls[Name]>) => Promise<Awaited<ReturnType<Controls[Name]>>>;
};

export interface HostUnderTest extends StandInHost {
  controls: RemoteControls;
}

/** Starts a built host without a screen, and gives this end of its control channel. */
export function startHostUnderTest(main: string, env: Record<string, string>, argv: string[] = []): HostUnderTest {
  const host = runOnStandIn(main, { ...env, [UNDER_TEST_VARIABLE]: "1" }, argv);
  let lastId = 0;

  function request(name: string, values: unknown[]): Promise<unknown> {
    const { promise, resolve, reject } = Promise.withResolvers();
    // The request stays with the child of this moment. If the host relaunches, the old child's
    // disconnect rejects what is pending, and later requests go to the new child.
    const [id, child] = [++lastId, host.process()];
    const onEnd = () => reject(new Error(`The host ended before it answered "${name}"`));
    const onReply = (reply: ControlReply) => {
      if (reply.id !== id) return;
      if (reply.failure === undefined) resolve(reply.value);
      else reject(new Error(reply.failure));
    };
    child.on("message", onReply).on("disconnect", onEnd);
    child.send({ id, name, values }, (error) => error && onEnd());
    return promise.finally(() => child.off("message", onReply).off("disconnect", onEnd));
  }

  const get =
    (_controls: object, name: string) =>
    (...values: unknown[]) =>
      request(name, values);
  return { ...host, controls: new Proxy({}, { get }) as RemoteControls };
}
