import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "../status/statusLine.ts";
import { createStatusHandlers } from "../status/statusHandlers.ts";
import { useFormRequest } from "./useFormRequest.ts";

const TOLD = "Не удалось сохранить агента. Попробуйте ещё раз.";

test.each([
  ["in its form", "stays", TOLD, ""],
  ["in the error line once the form has been left", "leaves", "", TOLD],
  ["nowhere once somebody else has signed in", "signs out", "", ""],
])("a failure is told %s", async (_, way, inForm, inLine) => {
  const app = createAppRuntime([{ handlers: { status: createStatusHandlers } }]);
  app.beginAccount("pavel");
  const answer = Promise.withResolvers<void>();
  const ended = answer.promise.catch(() => {});
  function Form() {
    const { error, run } = useFormRequest("Не удалось сохранить агента");
    return (
      <>
        <button onClick={() => void run(() => answer.promise)}>Сохранить</button>
        <output>{error}</output>
      </>
    );
  }
  const { unmount } = await render(
    <AppContext value={app}>
      <Form />
    </AppContext>,
  );
  await page.getByRole("button", { name: "Сохранить" }).click();
  if (way !== "stays") await unmount();
  if (way === "signs out") app.beginAccount("marina");
  answer.reject(new Error("refused"));
  await ended;
  await expect.poll(() => page.getByRole("status").query()?.textContent ?? "").toBe(inForm);
  await expect.poll(() => app.slice(statusLine).get().errorText).toBe(inLine);
});
