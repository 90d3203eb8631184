import { expect, test } from "vitest";
import { chartLegendItems } from "./chartLegend.ts";
import { isDiagramSource, normalizeDiagramSource } from "./diagramSource.ts";

test.each([
  ["%% заметка\ngraph LR", true],
  ["---\ntitle: План\n---\n\nPIE", true],
  ["%%{init: {\n  'theme': 'base'\n}}%%\ngitGraph:", true],
  ["flowchart-elk TD", false],
  ["", false],
])("whether %j is a diagram", (source, expected) => {
  expect(isDiagramSource(source)).toBe(expected);
});

test.each([
  ['graph\nA[Шлюз (офлайн)] --> B( "да" )', 'graph\nA["Шлюз (офлайн)"] --> B("&quot;да&quot;")'],
  ["graph\nA --> B: [Итог]", 'graph\nA --> B["Итог"]'],
  ["graph\nA[вызов f(x)]", 'graph\nA["вызов f(x)"]'],
  ['graph\nA["f(x)"] --> B -- send(msg) --> C == "a(b)" ==> D --- E -. arr[i] .-> F'],
  [
    "graph\nA{Да (1)} -->|нет (2)| B(Шаг (3)) --- C[arr[i]]",
    'graph\nA{"Да (1)"} -->|"нет (2)"| B("Шаг (3)") --- C["arr[i]"]',
  ],
  [
    "graph\nA([Вход (SSO)]) --> B[(База (main))]; C[/Ввод/]",
    'graph\nA(["Вход (SSO)"]) --> B[("База (main)")]; C[/"Ввод"/]',
  ],
  ["---\ntitle: Схема(v2)\n---\ngraph\nA[a(b)]", '---\ntitle: Схема(v2)\n---\ngraph\nA["a(b)"]'],
  ["graph\nstyle A fill:rgb(1,2,3)"],
  ["sequenceDiagram\nA->>B: pay(sum)"],
  [
    '@startuml\ntitle Вход\nactor "Клиент" as U\npackage "Наш банк" {\ndatabase "База" as S\nU --> S: запрос (1)\nnote\n@enduml',
    'flowchart TD\n    %% Вход\n    U(["Клиент"])\n    subgraph group_1["Наш банк"]\n    S[("База")]\n    U -->|"запрос (1)"| S\n    end',
  ],
  ["@startuml\nA -> B\n@enduml"],
])("preparing %j", (source, expected = source) => {
  expect(normalizeDiagramSource(source)).toBe(expected);
});

test("a series is named by its title, else by the comment above it, else by its number", () => {
  const chart = 'xychart-beta\nbar "План [шт]" [1]\n%% Факт\nbar [2]\n%% забыт\n\nline [3]';
  expect(chartLegendItems(chart, ["red", "blue"])).toEqual([
    { kind: "bar", label: "План [шт]", color: "red" },
    { kind: "bar", label: "Факт", color: "blue" },
    { kind: "line", label: "Line 1", color: "red" },
  ]);
  const [first] = chartLegendItems(`---\nplotColorPalette: "#111, #222"\n---\n${chart}`, ["red"]);
  expect(first?.color).toBe("#111");
});
