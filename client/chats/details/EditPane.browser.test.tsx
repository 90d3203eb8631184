import { useState } from "react";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { createNavigationHandlers } from "../../frame/navigation/navigationHandlers.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { heedSinglePresses } from "../../look/controls/heedSinglePresses.ts";
import { EditPane } from "./EditPane.tsx";

heedSinglePresses();

test("two quick presses on the way back lead two pages back", async () => {
  function Pages() {
    const [step, setStep] = useState(3);
    return <EditPane key={step} title={`Шаг ${step}`} onBack={() => setStep(step - 1)} />;
  }
  await render(
    <AppContext value={createAppRuntime([{ handlers: { navigation: createNavigationHandlers } }])}>
      <Pages />
    </AppContext>,
  );
  await page.getByRole("button", { name: "Назад к чату" }).dblClick();
  await expect.element(page.getByRole("heading", { name: "Шаг 1" })).toBeVisible();
});
