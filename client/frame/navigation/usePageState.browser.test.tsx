import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import type { DetailsPanel } from "./navigationState.ts";
import { usePageState } from "./usePageState.ts";

const typed = new WeakMap<DetailsPanel, string>();

function Page({ panel }: { panel: DetailsPanel }) {
  const [text, setText] = usePageState(typed, panel, "");
  return <input aria-label="Инструкция" value={text} onChange={({ target }) => setText(target.value)} />;
}

test("typed text comes back with its open page, and not on a page that is opened anew", async () => {
  const field = page.getByLabelText("Инструкция");
  const panel: DetailsPanel = { type: "space-ai-agent-editor", spaceId: "bank" };
  const first = await render(<Page panel={panel} />);
  await field.fill("Отвечай кратко");
  await first.unmount();
  const second = await render(<Page panel={panel} />);
  await expect.element(field).toHaveValue("Отвечай кратко");
  await second.unmount();
  await render(<Page panel={{ ...panel }} />);
  await expect.element(field).toHaveValue("");
});
