export const PICKER_BACKGROUND = "#0b1821";

const STYLE = `
  * { box-sizing: border-box; margin: 0; }
  html { color-scheme: dark; }
  body {
    display: flex; flex-direction: column; height: 100vh; user-select: none;
    background: ${PICKER_BACKGROUND}; color: #e8f1f0; font: 14px/20px "IBM Plex Sans", system-ui, sans-serif;
  }
  header { display: flex; align-items: center; gap: 24px; padding: 20px 24px 16px; border-bottom: 1px solid #1d3039; }
  header div { flex: 1; }
  h1 { font-size: 20px; line-height: 28px; font-weight: 600; }
  h2 { margin: 20px 0 12px; font-size: 14px; font-weight: 600; }
  h2, p { color: #9db2b9; }
  main { flex: 1; overflow-y: auto; padding: 0 24px 24px; }
  button {
    border: 0; border-radius: 12px; background: #15262f; color: inherit; font: inherit; cursor: pointer;
    transition: background 120ms, box-shadow 120ms;
  }
  button:hover { background: #1e343f; }
  button:focus-visible { outline: 2px solid #6fd3ee; outline-offset: 2px; }
  #cancel { height: 36px; padding: 0 16px; font-weight: 500; }
  .cards { display: grid; grid-template-columns: repeat(auto-fill, minmax(220px, 1fr)); gap: 12px; }
  .card { display: grid; grid-template-columns: minmax(0, 1fr); gap: 8px; padding: 8px; text-align: left; }
  .card:hover { box-shadow: inset 0 0 0 2px #4fd6a8; }
  .preview { position: relative; aspect-ratio: 16 / 10; overflow: hidden; border-radius: 8px; background: #060f15; }
  .preview img { position: absolute; width: 100%; height: 100%; object-fit: contain; }
  .caption { display: flex; align-items: center; gap: 8px; padding: 0 4px 2px; }
  .caption img { flex: none; width: 16px; height: 16px; }
  .name { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
  .nothing { padding: 96px 0; text-align: center; }
  @media (prefers-reduced-motion: reduce) { button { transition: none; } }
`;

/** The picker's empty page. It carries only the name of its channel: the previews would not fit into an address. */
export function createScreenSourcePickerHtml(channel: string): string {
  return `<!doctype html>
<html lang="ru">
  <head>
    <meta charset="utf-8">
    <meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
    <title>Выберите экран или окно</title>
    <style>${STYLE}</style>
    <script id="channel" type="application/json">${escapePickerJson(channel)}</script>
  </head>
  <body>
    <header>
      <div>
        <h1>Что показать?</h1>
        <p>Выберите экран или окно приложения для демонстрации.</p>
      </div>
      <button id="cancel">Отмена</button>
    </header>
    <main></main>
  </body>
</html>`;
}

function escapePickerJson(value: string): string {
  return JSON.stringify(value).replace(
    /[<\u2028\u2029]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}
