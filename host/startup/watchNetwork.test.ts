import { type NetworkInterfaceInfo, networkInterfaces } from "node:os";
import { expect, test, vi } from "vitest";
import { launchShown } from "../testing/launchHost.ts";

vi.mock(import("node:os"), async (original) => ({ ...(await original()), networkInterfaces: vi.fn() }));

const haveAddresses = (...addresses: string[]) =>
  vi.mocked(networkInterfaces).mockReturnValue({
    eth0: addresses.map(
      (address) => ({ address, family: address.includes(":") ? "IPv6" : "IPv4" }) as NetworkInterfaceInfo,
    ),
  });

test("a VPN that comes up makes the page reconnect, a new address for privacy does not", async () => {
  const { main } = await launchShown({ beforeStart: () => haveAddresses("192.168.1.7") });
  haveAddresses("192.168.1.7", "2001:db8::1");
  vi.advanceTimersByTime(6000);
  expect(main.webContents.take("lifecycle")).toEqual([]);
  haveAddresses("192.168.1.7", "10.8.0.2");
  vi.advanceTimersByTime(20_000);
  expect(main.webContents.take("lifecycle")).toEqual([{ kind: "resume" }]);
});
