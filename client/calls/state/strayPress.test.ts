import { expect, onTestFinished, test, vi } from "vitest";
import { watchStrayPresses } from "./strayPress.ts";

/** Stands for the window too, so that its clicks are heard there. */
class Button extends EventTarget {
  isConnected = true;
  closest = () => this;
}

test("the second click of a double press opens no link where the button was, and the next press counts", () => {
  const button = new Button();
  vi.stubGlobal("Element", Button);
  vi.stubGlobal("window", button);
  const stop = watchStrayPresses();
  onTestFinished(() => {
    stop();
    vi.unstubAllGlobals();
  });
  const takesEffect = (detail: number, type = "click") =>
    button.dispatchEvent(new CustomEvent(type, { cancelable: true, detail }));

  expect([takesEffect(1), takesEffect(2)]).toEqual([true, true]);
  button.isConnected = false;
  expect([takesEffect(2), takesEffect(2, "dblclick")]).toEqual([false, false]);
  button.isConnected = true;
  expect([takesEffect(1), takesEffect(2)]).toEqual([true, true]);
});
