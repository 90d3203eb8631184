import { type ReactNode, useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { Button } from "../controls/Button.tsx";
import { Modal } from "../overlays/Modal.tsx";
import { helpKeyboard } from "./helpKeyboard.ts";

vi.spyOn(navigator, "platform", "get").mockReturnValue("MacIntel");
vi.spyOn(CSS, "supports").mockReturnValue(true);
helpKeyboard();

const button = (name: string) => page.getByRole("button", { name });

/** `ask` puts a question between the press and the deletion. */
function List({ names, ask = false }: { names: string[]; ask?: boolean }) {
  const [left, setLeft] = useState(names);
  const [question, setQuestion] = useState("");
  const remove = (name: string) => {
    setLeft(left.filter((other) => other !== name));
    setQuestion("");
  };
  return (
    <section aria-label="Список">
      <ul>
        {left.map((name) => (
          <li key={name}>
            <Button onClick={() => (ask ? setQuestion(name) : remove(name))}>{name}</Button>
          </li>
        ))}
      </ul>
      {question && (
        <Modal aria-label="Удалить?" onDismiss={() => setQuestion("")}>
          <Button onClick={() => remove(question)}>Да</Button>
        </Modal>
      )}
    </section>
  );
}

test("a row that goes with the focus leaves it to its neighbour, and the last one to what is around", async () => {
  await render(<List names={["А", "Б", "В"]} />);
  button("Б").element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("В")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("А")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("region", { name: "Список" })).toHaveFocus();
});

test("so does one that goes together with the question about it", async () => {
  await render(<List names={["А", "Б"]} ask />);
  button("А").element().focus();
  await userEvent.keyboard("{Enter}");
  button("Да").element().focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(button("Б")).toHaveFocus();
});

test("a focus that was given up stays so", async () => {
  const around = (list: ReactNode) => <section aria-label="Вокруг">{list}</section>;
  const { rerender } = await render(around(<List key="1" names={["А", "Б"]} />));
  button("А").element().focus();
  button("А").element().blur();
  await Promise.resolve();
  await rerender(around(<List key="2" names={["Б"]} />));
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(document.activeElement).toBe(document.body);
});

test("Shift+F10 opens context menus where the system has no key for them", async () => {
  const opened = vi.fn();
  await render(<Button onContextMenu={opened}>Папка</Button>);
  button("Папка").element().focus();
  await userEvent.keyboard("{Shift>}{F10}{/Shift}");
  expect(opened).toHaveBeenCalledOnce();
});

test("a finger that rests opens the context menu, and presses nothing when it is lifted", async () => {
  const opened = vi.fn((event: MouseEvent) => event.preventDefault());
  await render(<Button onContextMenu={({ nativeEvent }) => opened(nativeEvent)}>Папка</Button>);
  const target = button("Папка").element();
  // Safari moves one object along with the finger.
  const finger = { target, clientX: 0, clientY: 5 };
  const touch = (type: string, clientX: number) => {
    finger.clientX = clientX;
    const event = new Event(type, { bubbles: true, cancelable: true });
    return target.dispatchEvent(Object.assign(event, { touches: type === "touchend" ? [] : [finger] }));
  };
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  touch("touchstart", 5);
  vi.advanceTimersByTime(1000);
  expect(opened.mock.lastCall?.[0].clientX).toBe(5);
  expect(touch("touchend", 5)).toBe(false);

  touch("touchstart", 5);
  touch("touchmove", 60);
  vi.advanceTimersByTime(1000);
  expect(touch("touchend", 60)).toBe(true);
  expect(opened).toHaveBeenCalledOnce();
});

test("an undo stays in its field", async () => {
  await render([<input key="1" aria-label="Название" />, <input key="2" aria-label="Поиск" />]);
  await page.getByLabelText("Название").click();
  await userEvent.keyboard("Планёрка");
  await page.getByLabelText("Поиск").click();
  await userEvent.keyboard("a{Control>}zz{/Control}");
  await expect.element(page.getByLabelText("Поиск")).toHaveValue("");
  await expect.element(page.getByLabelText("Название")).toHaveValue("Планёрка");
});
