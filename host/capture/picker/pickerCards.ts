import type { ScreenSourceView } from "../../../shared/desktop/bridge.ts";

const GROUPS = [
  { kind: "screen", heading: "Экраны", unnamed: "Экран" },
  { kind: "window", heading: "Окна", unnamed: "Окно" },
] as const;

/** Any program can give its window any title, so names go in as text and never as markup. */
export function showSources(sources: ScreenSourceView[], choose: (id: string) => void): void {
  const sections = GROUPS.flatMap(({ kind, heading, unnamed }) => {
    const cards = sources.filter((source) => source.kind === kind).map((source) => card(source, unnamed, choose));
    return cards.length > 0
      ? [element("section", "", element("h2", "", heading), element("div", "cards", ...cards))]
      : [];
  });
  const nothing = element("p", "nothing", "Нет доступных экранов или окон для демонстрации.");
  document.querySelector("main")?.replaceChildren(...(sections.length > 0 ? sections : [nothing]));
}

function card(source: ScreenSourceView, unnamed: string, choose: (id: string) => void): HTMLElement {
  const name = source.name || unnamed;
  const button = element(
    "button",
    "card",
    element("span", "preview", ...picture(source.thumbnailDataUrl)),
    element("span", "caption", ...picture(source.appIconDataUrl), element("span", "name", name)),
  );
  button.title = name;
  button.addEventListener("click", () => choose(source.id));
  return button;
}

function picture(src: string): HTMLElement[] {
  return src ? [Object.assign(new Image(), { src, alt: "" })] : [];
}

function element(tag: string, className: string, ...children: (Node | string)[]): HTMLElement {
  const created = Object.assign(document.createElement(tag), { className });
  created.append(...children);
  return created;
}
