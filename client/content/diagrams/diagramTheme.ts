export type DiagramTheme = "light" | "dark" | "telegram";

export const diagramPalette: Record<DiagramTheme, readonly string[]> = {
  light: "#8bcbb3 #86b7ee #efc56d #e6a28d #b8a2ea #81c5d8 #a8cf86 #d9a4bf #98c1b6 #d7b46f #8fb3d6 #b6d39a".split(" "),
  dark: "#4cae8b #5b8fd9 #d7a75a #c97b6d #8c7bd6 #4ca9c4 #8daf62 #b86ea0 #6f9da5 #b58c58 #5fa096 #7f99b6".split(" "),
  telegram: "#84b6f4 #79c6d6 #9cc77b #f1c46c #e89b8d #b8a0ef #8bc9f4 #d8b374 #9fc8be #dba1bf #7fa7de #a8d58d".split(
    " ",
  ),
};

export function currentTheme(): DiagramTheme {
  const { theme } = document.documentElement.dataset;
  return theme === "dark" || theme === "telegram" ? theme : "light";
}

/** The renderer's colours, from the tokens of the theme that the page has now. */
export function diagramThemeVariables(theme: DiagramTheme): Record<string, unknown> {
  const style = getComputedStyle(document.documentElement);
  const token = (name: string) => style.getPropertyValue(name).trim();
  const [surface, softAccent] = [token("--surface-card"), token("--accent-soft")];
  const diagramScaleColors = {
    light: ["#f1f7f4", softAccent, "#eef6f2", surface],
    dark: ["#24332f", "#2b3b37", "#314540", "#385049"],
    telegram: ["#eef5fb", softAccent, "#edf4fc", "#e7f1fb"],
  };
  const palette = diagramPalette[theme];
  return {
    darkMode: theme === "dark",
    ...alike(
      surface,
      "background mainBkg secondBkg tertiaryColor primaryColor secondaryColor clusterBkg edgeLabelBackground " +
        "actorBkg labelBoxBkgColor",
    ),
    ...alike(
      token("--line-control"),
      "primaryBorderColor secondaryBorderColor tertiaryBorderColor clusterBorder nodeBorder actorBorder " +
        "pieStrokeColor pieOuterStrokeColor",
    ),
    ...alike(token("--accent-text"), "lineColor defaultLinkColor signalColor"),
    ...alike(
      token("--text-primary"),
      "primaryTextColor secondaryTextColor tertiaryTextColor textColor actorTextColor signalTextColor cScaleLabel0 " +
        "cScaleLabel1 cScaleLabel2 cScaleLabel3 cScaleLabel4 pieTitleTextColor pieSectionTextColor pieLegendTextColor",
    ),
    labelTextColor: token("--text-secondary"),
    ...numbered("cScale", 0, [token("--surface-inset"), ...diagramScaleColors[theme]]),
    ...numbered("pie", 1, palette),
    xyChart: { plotColorPalette: palette.join(", "), backgroundColor: "transparent" },
    pieStrokeWidth: "1px",
    pieOuterStrokeWidth: "1.5px",
    pieOpacity: "0.96",
  };
}

function alike(color: string, names: string) {
  return Object.fromEntries(names.split(" ").map((name) => [name, color]));
}

function numbered(prefix: string, first: number, colors: readonly string[]) {
  return Object.fromEntries(colors.map((color, index) => [`${prefix}${first + index}`, color]));
}
