import type { Page } from "playwright";
import { RemoteControlHost } from "../../host/control/RemoteControlHost.ts";
import type { DesktopEvent } from "../../shared/desktop/bridge.ts";

declare global {
  interface Window {
    hearHost?: (event: DesktopEvent) => void;
  }
}

const AREA = { x: 0, y: 0, width: 1920, height: 1080 };
let bridges = 0;

/** Gives a browser's page a host that agrees to be controlled, and moves nothing. It goes with the document. */
export async function makeControllable(page: Page): Promise<void> {
  const token = await page.evaluate(() => JSON.parse(localStorage.getItem("velmo.auth.session") ?? "").accessToken);
  const { origin } = new URL(page.url());
  const host = new RemoteControlHost({
    ui: {
      confirm: async () => true,
      registerStop: () => true,
      unregisterStop() {},
      indicator() {},
      noticePermission() {},
    },
    helper: { on() {}, close() {}, request: async () => ({ displays: [{ id: "", ...AREA }], permission: true }) },
    platform: "win32",
    capture: () => ({ kind: "screen", displayId: "1", bounds: AREA }),
    toPhysicalRect: (bounds) => bounds,
    emit: (payload) =>
      void page
        .evaluate((event) => window.hearHost?.(event), { channel: "remote-control", payload } as const)
        .catch(() => {}),
    async api(suffix, method, body) {
      const headers = { Authorization: `Bearer ${token}`, "Content-Type": "application/json" };
      const address = `${origin}/api/v1/remote-control/sessions${suffix}`;
      return (await fetch(address, { method, headers, body: body && JSON.stringify(body) })).json();
    },
  });
  const close = () => void host.close();
  page.once("domcontentloaded", close).once("close", close);

  const ask = `askHost${++bridges}`;
  await page.exposeFunction(ask, (context: unknown, packet?: { sender: string; bytes: number[] }) =>
    packet ? host.receive(packet.sender, packet.bytes) : host.updateContext(context),
  );
  await page.evaluate((name) => {
    const askHost = Reflect.get(window, name) as (...values: unknown[]) => Promise<never>;
    globalThis.velmoDesktop = {
      subscribe(handler) {
        window.hearHost = handler;
        return () => {};
      },
      remoteControlContext: (context) => askHost(context),
      remoteControlPacket: (packet) => askHost(null, packet),
      remoteControlStop: () => askHost(null),
    } as Partial<typeof velmoDesktop> as typeof velmoDesktop;
  }, ask);
}
