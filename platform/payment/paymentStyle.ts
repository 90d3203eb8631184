/**
 * Styles a single centred panel with a heading, a sum, a dark bank card and full-width buttons.
 * Most rules go by tag name, so the markup needs main, h1, p and footer; the classes are sum, card
 * and plain. It names no outside fonts or images, so it also works where a page may load nothing.
 */
export const PAYMENT_STYLE = `
:root { color-scheme: light; }
* { box-sizing: border-box; }
body { display: flex; flex-direction: column; min-height: 100vh; margin: 0; padding: 24px; background: #f4f6f8; color: #17212b; font: 15px/1.45 system-ui, sans-serif; }
main { width: min(100%, 340px); margin: auto; padding: 24px; border-radius: 16px; background: #fff; box-shadow: 0 4px 24px #17212b14; text-align: center; }
h1 { margin: 0 0 8px; font-size: 20px; }
p { margin: 0 0 8px; color: #566573; }
.sum { color: #17212b; font-size: 30px; font-weight: 600; }
.card { display: grid; gap: 6px; margin: 16px 0; padding: 16px; border-radius: 12px; background: #24405c; color: #c9d6e2; font-size: 13px; text-align: left; }
.card b { color: #fff; font-size: 17px; white-space: nowrap; }
button { width: 100%; min-height: 44px; border: 0; border-radius: 12px; background: #1f6f54; color: #fff; font: 600 15px system-ui, sans-serif; cursor: pointer; }
button.plain { margin-top: 8px; background: #eef1f4; color: #17212b; }
button:focus-visible { outline: 3px solid #7fb8d8; outline-offset: 2px; }
footer { padding-top: 16px; color: #566573; font-size: 12px; text-align: center; }
`;
