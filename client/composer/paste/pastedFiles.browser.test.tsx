/*
 * Sends paste events through a rendered RichComposer in a browser and checks whether the clipboard
 * ends up as attached files or as text in the field. The paste helper renders, dispatches and
 * returns a live list of attached names, while a stubbed velmoDesktop plays the host. The stub has
 * to be in place before the event, because the composer asks the host while it handles the paste.
 */
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { RichComposer } from "../RichComposer.tsx";

const field = page.getByRole("textbox");
const shot = new File(["1"], "shot.png", { type: "image/png" });
const report = new File(["1"], "report.pdf", { type: "application/pdf" });
const copied = { name: "copied.docx", type: "", lastModified: 1, bytes: new Uint8Array(1) };

afterEach(() => vi.unstubAllGlobals());

async function paste(flavours: Record<string, string>, files: File[]) {
  const attached: string[] = [];
  const view = (chat: string) => (
    <RichComposer
      value=""
      mentions={[]}
      placeholder="Текст"
      canSubmit
      pasteContextKey={chat}
      onChange={() => {}}
      onSubmit={() => {}}
      onPasteFiles={(pasted) => attached.push(...pasted.map(({ name }) => name))}
    />
  );
  const screen = await render(view("first"));
  await field.click();
  const clipboardData = new DataTransfer();
  for (const [type, data] of Object.entries(flavours)) clipboardData.setData(type, data);
  for (const file of files) clipboardData.items.add(file);
  // A scripted event makes the browser insert nothing by itself, so text found in the field was
  // put there by the composer.
  field.element().dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  return { attached, switchChat: () => screen.rerender(view("second")) };
}

// The boolean is the host's claim to have files. In the last row the page gets no File, so the
// attached name can only come from the host's copy.
test.each<[string, Record<string, string>, File[], boolean, string[], string]>([
  ["a screenshot", {}, [shot], false, ["shot.png"], ""],
  ["a picture copied from a page", { "text/html": "<img src=data:,>" }, [shot], false, ["shot.png"], ""],
  ["cells with their picture", { "text/plain": "12", "text/html": "<b>12</b>" }, [shot], true, [], "12"],
  ["a document with its name", { "text/plain": "report.pdf" }, [report], false, ["report.pdf"], ""],
  ["a file of which the page sees only the name", { "text/plain": "copied.docx" }, [], true, ["copied.docx"], ""],
])("pasting %s", async (_name, flavours, files, hostHasFiles, expected, text) => {
  const readClipboardFiles = async () => ({ files: [copied] });
  vi.stubGlobal("velmoDesktop", { hasClipboardFiles: () => hostHasFiles, readClipboardFiles });
  const { attached } = await paste(flavours, files);
  // Polled, because a read from the host ends after paste has returned.
  await expect.poll(() => [attached, field.element().textContent]).toEqual([expected, text]);
});

test("files that the host reads slowly do not follow the user into another chat", async () => {
  const read = Promise.withResolvers<unknown>();
  vi.stubGlobal("velmoDesktop", { hasClipboardFiles: () => true, readClipboardFiles: () => read.promise });
  const { attached, switchChat } = await paste({ "text/plain": "copied.docx" }, []);
  await switchChat();
  read.resolve({ files: [copied] });
  // Gives the resolved read time to run its course; checked at once, the list would be empty in
  // any case.
  await new Promise(requestAnimationFrame);
  expect(attached).toEqual([]);
});
