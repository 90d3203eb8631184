import { expect, test } from "vitest";
import { renderHook } from "vitest-browser-react";
import { useMediaAddress } from "./useMediaAddress.ts";

test("an address keeps its token until that fails, and a failure lasts until the network returns", async () => {
  const { result, rerender, act } = await renderHook((token = "old") =>
    useMediaAddress("/v1/attachments/1", String(token)),
  );
  await rerender("new");
  expect(result.current.src).toMatch(/=old$/);

  await act(() => result.current.onError());
  expect(result.current).toMatchObject({ src: expect.stringMatching(/=new$/), failed: false });
  await act(() => result.current.onError());
  expect(result.current.failed).toBe(true);
  await act(() => dispatchEvent(new Event("online")));
  expect(result.current.failed).toBe(false);
});

test("an address without a token in it fails at once, also after a renewal", async () => {
  const { result, rerender, act } = await renderHook((token = "old") =>
    useMediaAddress("https://elsewhere.example/cat.gif", String(token)),
  );
  await rerender("new");
  await act(() => result.current.onError());
  expect(result.current.failed).toBe(true);
});
