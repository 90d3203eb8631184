import type { WorldLink } from "./worldLink.ts";

/**
 * Receives what the preload exposes, and makes the page ask the host where Chromium would ask nobody, or the user.
 * Its source runs in the page's world, so it stands alone.
 */
export function guardPage(link: WorldLink): void {
  link.offer("expose", (name: string, api: object) => {
    Object.defineProperty(window, name, { value: Object.freeze(api), enumerable: true });
  });

  const open = window.open.bind(window);
  window.open = (url = "", name = "", features = "") => {
    if (["_self", "_top", "_parent"].includes(name)) return open(url, name, features);
    const address = url === "" ? "about:blank" : new URL(url, location.href).href;
    // Without "popup" it would be a tab of a browser window.
    return link.call("mayOpen", address, name) ? open(url, name, `popup,${features}`) : null;
  };

  function guard(owner: object, method: string, permission: string): void {
    const original = Reflect.get(owner, method);
    Reflect.set(owner, method, async function (this: unknown, options?: { audio?: unknown; video?: unknown }) {
      const mediaTypes = (["audio", "video"] as const).filter((type) => options?.[type]);
      if (!(await link.call("permit", permission, mediaTypes)))
        throw new DOMException("Permission denied", "NotAllowedError");
      return original.call(this, options);
    });
  }
  guard(Element.prototype, "requestFullscreen", "fullscreen");
  if (!isSecureContext) return;
  guard(MediaDevices.prototype, "getUserMedia", "media");
  guard(MediaDevices.prototype, "getDisplayMedia", "display-capture");

  // A page that may not capture learns only that there are devices.
  const enumerateDevices = MediaDevices.prototype.enumerateDevices;
  MediaDevices.prototype.enumerateDevices = async function (this: MediaDevices) {
    const devices = await enumerateDevices.call(this);
    if (await link.call("mayCapture")) return devices;
    return devices.map(({ kind }) => {
      const device = { kind, deviceId: "", groupId: "", label: "" };
      return { ...device, toJSON: () => device };
    });
  };
}
