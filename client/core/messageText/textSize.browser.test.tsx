import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import {
  TYPOGRAPHY_DID_CHANGE,
  TYPOGRAPHY_WILL_CHANGE,
  useAppliedMessageTextSize,
  useMessageTextSize,
} from "./textSize.ts";

const keyOf = (userId: string) => `velmo.ui.typography.v1:${userId}`;
const pageSize = () => document.documentElement.style.getPropertyValue("--message-text-size");

function Settings({ userId }: { userId: string }) {
  useAppliedMessageTextSize(userId);
  const { changeSize, persistenceFailed } = useMessageTextSize(userId);
  return <button onClick={() => changeSize(18)}>{persistenceFailed ? "не сохранено" : "крупнее"}</button>;
}

function open(userId: string) {
  const app = createAppRuntime([]);
  return render(<Settings userId={userId} />, {
    wrapper: ({ children }) => <AppContext value={app}>{children}</AppContext>,
  });
}

afterEach(() => {
  vi.restoreAllMocks();
  for (const userId of ["anna", "ilya"]) localStorage.removeItem(keyOf(userId));
});

test("each user has a stored size, which follows other windows", async () => {
  localStorage.setItem(keyOf("anna"), '{"messageTextSize":20}');
  localStorage.setItem(keyOf("ilya"), '{"messageTextSize":17}');
  const view = await open("anna");
  expect(pageSize()).toBe("1.25rem");
  await page.getByRole("button").click();
  expect(localStorage.getItem(keyOf("anna"))).toBe('{"messageTextSize":18}');

  await view.rerender(<Settings userId="ilya" />);
  expect(pageSize()).toBe("0.9375rem");
  localStorage.setItem(keyOf("ilya"), '{"messageTextSize":14}');
  dispatchEvent(new StorageEvent("storage", { key: keyOf("ilya") }));
  await expect.poll(pageSize).toBe("0.875rem");
  await view.unmount();
  expect(pageSize()).toBe("0.9375rem");
});

test("a full storage is reported, and the size changes all the same, between its two events", async () => {
  await open("anna");
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  const heard: string[] = [];
  const listening = new AbortController();
  onTestFinished(() => listening.abort());
  for (const name of [TYPOGRAPHY_WILL_CHANGE, TYPOGRAPHY_DID_CHANGE])
    addEventListener(name, () => heard.push(pageSize()), { signal: listening.signal });

  await page.getByRole("button").click();
  await expect.element(page.getByRole("button")).toHaveTextContent("не сохранено");
  expect(heard).toEqual(["0.9375rem", "1.125rem"]);
});
