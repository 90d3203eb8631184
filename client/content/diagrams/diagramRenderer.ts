import mermaid from "mermaid";
import font from "../../look/fonts/IBMPlexSans-Regular.woff2?inline";
import { diagramThemeVariables, type DiagramTheme } from "./diagramTheme.ts";

/** A picture and never markup: nothing in it can run, load anything, or reach beyond its own box. */
export interface DiagramPicture {
  url: string;
  width: number;
  height: number;
}

const FONT_FAMILY = "IBM Plex Sans, Helvetica Neue, sans-serif";
/** A picture cannot use the page's fonts, in which its labels were measured. */
const EMBEDDED_FONT = `@font-face{font-family:"IBM Plex Sans";src:url(${font})}`;
/** Laying out is one task, which must not be long. */
const LIMITS = { maxNodes: 500, maxEdges: 500, maxLayoutWork: 200_000, maxOutputLength: 500_000 };
/** Its circles are moved until all overlap as they should, which takes a minute for a hundred. */
const VENN_LIMITS = { ...LIMITS, maxNodes: 30 };

let configuredTheme: DiagramTheme | undefined;
let renderCount = 0;

/** One at a time: the renderer has one configuration. Rejects with the renderer's own message. */
export async function renderDiagram(source: string, theme: DiagramTheme): Promise<DiagramPicture> {
  initializeDiagramRenderer(theme);
  const limits = mermaid.detectType(source) === "venn" ? VENN_LIMITS : LIMITS;
  return asPicture((await mermaid.render(`velmo-mermaid-${++renderCount}`, source, { config: { limits } })).svg);
}

function initializeDiagramRenderer(theme: DiagramTheme): void {
  if (theme === configuredTheme) return;
  configuredTheme = theme;
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: "strict",
    suppressErrorRendering: true,
    fontFamily: FONT_FAMILY,
    // The block draws a legend that stays readable at any size.
    xyChart: { showLegend: false },
    theme: "base",
    themeVariables: { ...diagramThemeVariables(theme), fontFamily: FONT_FAMILY },
  });
}

function asPicture(markup: string): DiagramPicture {
  const svg = new DOMParser().parseFromString(markup, "image/svg+xml").querySelector("svg");
  if (!svg) throw new Error("The renderer drew nothing");
  const width = svg.viewBox.baseVal.width || 400;
  const height = svg.viewBox.baseVal.height || 150;
  svg.setAttribute("width", String(width));
  svg.setAttribute("height", String(height));
  svg.appendChild(document.createElementNS(svg.namespaceURI, "style")).textContent = EMBEDDED_FONT;
  // Not a blob: opened by itself, that would be a document of the client's own origin.
  return { url: `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(svg))}`, width, height };
}
