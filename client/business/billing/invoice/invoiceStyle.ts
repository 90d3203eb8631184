/** The document leaves the application, so it brings all of its look and uses the fonts of whoever opens it. */
export const INVOICE_STYLE = `
* { box-sizing: border-box; }
body { margin: 0; padding: 24px; background: #eef2f1; color: #111; font: 14px/1.45 Arial, "Liberation Sans", sans-serif; }
main { max-width: 900px; margin: 0 auto; padding: 40px 44px; background: #fff; box-shadow: 0 2px 16px #0002; }
table { width: 100%; border-collapse: collapse; }
td, th { padding: 6px 8px; border: 1px solid #333; text-align: left; vertical-align: top; overflow-wrap: anywhere; }
small { display: block; margin-top: 4px; color: #555; font-size: 11px; }
small:first-child { margin: 0; }
.bank td:nth-child(3) { width: 64px; white-space: nowrap; }
.bank tr:first-child td:last-child { width: 210px; }
.bank tr:nth-child(2) td:first-child { width: 30%; border-bottom: 0; }
.bank tr:nth-child(3) td { border-top: 0; }
h1 { margin: 28px 0 16px; padding-bottom: 10px; border-bottom: 2px solid #111; font-size: 21px; line-height: 1.25; }
dl { display: grid; gap: 8px 16px; margin: 0 0 20px; }
dd { margin: 0; overflow-wrap: anywhere; }
dt, .totals dd:last-child { font-weight: bold; }
.parties { grid-template-columns: max-content minmax(0, 1fr); }
.items th { background: #f3f5f5; }
.items td:nth-child(2) { width: 50%; }
.items .number { white-space: nowrap; }
.number, .totals { text-align: right; }
.totals { grid-template-columns: max-content max-content; justify-content: end; gap: 4px 24px; margin: 14px 0 20px; }
p { margin: 0 0 8px; }
.note { margin: 20px 0 44px; color: #333; font-size: 12px; }
.signatures { display: grid; grid-template-columns: 1fr 1fr; gap: 48px; }
.signatures div { display: grid; align-content: start; overflow-wrap: anywhere; }
.signatures span { height: 36px; margin-bottom: 6px; border-bottom: 1px solid #333; }
@page { size: A4; margin: 14mm; }
@media print {
  body { padding: 0; background: none; }
  main { max-width: none; margin: 0; padding: 0; box-shadow: none; }
}
@media screen and (max-width: 600px) {
  body { padding: 0; }
  main { padding: 20px 16px; }
  .items, .bank { font-size: 12px; }
}
`;
