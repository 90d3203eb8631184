/**
 * Builds the complete HTML of the bar that tells the user who controls the computer, with its
 * style inline, and names the channel on which its button reports a stop. The controller's name is
 * the only outside text in the page and goes through escapeText first. The preload script attaches
 * itself to the first button it finds, so that button has to stay the one that stops.
 */
export const BAR_STOP_CHANNEL = "velmo-control:stop";

const STYLE = `
  * { box-sizing: border-box; margin: 0; }
  html { color-scheme: dark; }
  body {
    display: flex; align-items: center; gap: 16px; height: 100vh; padding: 0 20px; overflow: hidden; user-select: none;
    background: #0b1821; color: #e8f1f0; font: 14px/20px "IBM Plex Sans", system-ui, sans-serif;
  }
  div { flex: 1; min-width: 0; }
  p { display: flex; gap: 4px; white-space: nowrap; }
  strong { overflow: hidden; text-overflow: ellipsis; font-weight: 600; }
  small { color: #9db2b9; font-size: 12px; }
  button {
    flex: none; height: 40px; padding: 0 20px; border: 0; border-radius: 12px; background: #c8384f; color: #fff;
    font: inherit; font-weight: 600; cursor: pointer;
  }
  button:hover { background: #b02d43; }
  button:focus-visible { outline: 2px solid #6fd3ee; outline-offset: 2px; }
`;

/** The page has no script of its own: what its button does is in the preload script. */
export function createControlBarHtml(controllerName: string): string {
  // The policy refuses whatever is not an inline style, so a linked stylesheet, font, image or
  // script added here would not load.
  return `<!doctype html>
<html lang="ru">
  <head>
    <meta charset="utf-8">
    <meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
    <title>Удалённое управление</title>
    <style>${STYLE}</style>
  </head>
  <body>
    <div>
      <p><strong>${escapeText(controllerName)}</strong> управляет компьютером</p>
      <small>Ctrl/⌘ + Alt + Escape — остановить</small>
    </div>
    <button>Остановить</button>
  </body>
</html>`;
}

/** People choose their names themselves. */
function escapeText(text: string): string {
  // The ampersand has to go first, or the one in a fresh &lt; would be escaped again.
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
