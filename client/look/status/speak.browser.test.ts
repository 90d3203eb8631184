import { expect, test, vi } from "vitest";
import "../base.css";
import { speak } from "./speak.ts";

test("what is said stands where a screen reader looks: in front of the page, and still there when a dialog closes", async () => {
  const attach = vi.spyOn(Element.prototype, "attachShadow");
  const dialog = document.createElement("dialog");
  document.body.append(dialog);
  dialog.showModal();
  speak("В окне");
  const root = attach.mock.results[0]?.value as ShadowRoot;
  await expect.poll(() => dialog.contains(root.host) && root.textContent).toBe("В окне");

  speak("Окно закрыто");
  dialog.remove();
  await expect.poll(() => root.host.isConnected && root.textContent).toContain("Окно закрыто");
  expect(document.body.innerText).not.toContain("Окно");
});
