import { useState } from "react";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { heedSinglePresses } from "./heedSinglePresses.ts";

heedSinglePresses();

test("a double click presses neither the row that moves up, nor a switch back, but leads two pins on", async () => {
  function Waiting() {
    const [names, setNames] = useState(["Анна", "Алия"]);
    const [isMuted, setMuted] = useState(false);
    const [pin, setPin] = useState(1);
    return (
      <>
        {names.map((name) => (
          <button key={name} style={{ display: "block" }} onClick={() => setNames(names.filter((one) => one !== name))}>
            Пустить
          </button>
        ))}
        <button onClick={() => setMuted(!isMuted)}>{isMuted ? "Включить" : "Выключить"}</button>
        <button title="К закреплённому" onClick={() => setPin(pin + 1)}>{`${pin} из 3`}</button>
      </>
    );
  }
  await render(<Waiting />);
  await page.getByRole("button", { name: "Пустить" }).first().dblClick();
  await expect.element(page.getByRole("button", { name: "Пустить" })).toBeVisible();
  await page.getByRole("button", { name: "Выключить" }).dblClick();
  await expect.element(page.getByRole("button", { name: "Включить" })).toBeVisible();
  await page.getByTitle("К закреплённому").dblClick();
  await expect.element(page.getByText("3 из 3")).toBeVisible();
});
