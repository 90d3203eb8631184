import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { createLeavingHandlers } from "./leaving.ts";

test("a sign-out that cannot count what is unsent still asks, and goes on", async () => {
  const signOut = vi.fn(async () => {});
  const app = createAppRuntime([
    {
      handlers: { session: () => ({ signOut }) as never },
      unsent: () => Promise.reject(new TypeError("Failed to fetch")),
    },
  ]);
  const leaving = createLeavingHandlers(app).leaveAccount();
  await expect.element(page.getByText(/^Не удалось проверить/)).toBeVisible();
  expect(signOut).not.toHaveBeenCalled();
  await page.getByRole("button", { name: "Выйти и удалить" }).click();
  await leaving;
  expect(signOut).toHaveBeenCalledOnce();
});
