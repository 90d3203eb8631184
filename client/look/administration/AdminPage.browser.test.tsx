import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import "../base.css";
import { Tabs } from "../controls/Tabs.tsx";
import { AdminPage, PageHead } from "./AdminPage.tsx";

test("a page stays where it is being read when something that sticks to its edges gets the focus", async () => {
  await render(
    <div style={{ display: "flex", height: 600 }}>
      <AdminPage label="Агент">
        <PageHead title="Агент" onBack={() => {}} />
        <Tabs
          className="pageTabs"
          label="Разделы"
          options={[{ value: "Группы", label: "Группы" }]}
          value="Группы"
          onChange={() => {}}
        />
        <p style={{ flex: "none", height: 2000 }}>Инструкция</p>
        <footer className="saveBar">
          <button>Сохранить</button>
        </footer>
      </AdminPage>
    </div>,
  );
  const scroller = page.getByRole("region", { name: "Агент" }).element();
  for (const control of [
    page.getByRole("button", { name: "Назад" }),
    page.getByRole("tab", { name: "Группы" }),
    page.getByRole("button", { name: "Сохранить" }),
  ]) {
    scroller.scrollTop = 700;
    (control.element() as HTMLElement).focus();
    expect(scroller.scrollTop).toBe(700);
  }
});
