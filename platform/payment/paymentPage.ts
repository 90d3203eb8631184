/*
 * Serves a small checkout page of its own on a free loopback port. A request names an invoice,
 * findPayable looks it up, and the answer is either the form or the outcome of the decision that
 * the form posted. Nothing is remembered here between requests: whether an invoice is paid is read
 * from the Payable each time. The outcome page also posts a message to the window around it, and
 * the server lives until the `closing` signal aborts.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { requestAddress } from "../messenger/http/addresses.ts";

/**
 * Looked up anew for each request, so `isPaid` has to show the present state, including a pay()
 * made a moment before.
 */
export interface Payable {
  readonly number: string;
  /** In kopecks. */
  readonly total: number;
  readonly isPaid: boolean;
  pay(): void;
}

type FindPayable = (invoiceId: string) => Payable | undefined;

const rubles = new Intl.NumberFormat("ru-RU", { style: "currency", currency: "RUB" });

/**
 * Put into the page itself, because the page's policy lets no stylesheet be loaded from an
 * address.
 */
const PAYMENT_STYLE = `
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

/**
 * Plays the provider of card payments, on an origin of its own as a real one is. What is paid and how much, it asks
 * the messenger and not the form. The payer may pay, have the bank refuse, or just leave. Resolves its origin.
 */
export async function startPaymentPage(findPayable: FindPayable, closing: AbortSignal): Promise<string> {
  const server = createServer((request, response) => {
    answer(findPayable, request, response).catch((error: unknown) => {
      console.error("The payment page could not answer", error);
      response.destroy();
    });
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  // server.close alone would wait for browsers that keep their connection open, so those are ended
  // as well.
  const close = () => {
    server.close();
    server.closeAllConnections();
  };
  // A signal that aborted while the server was starting does not fire again for a late listener,
  // so this case is closed by hand.
  if (closing.aborted) close();
  else closing.addEventListener("abort", close);
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/** The client posts the invoice as a form, a browser brings it in the query. */
async function answer(findPayable: FindPayable, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const address = requestAddress(request);
  // An address that requestAddress does not accept ends here too, with the same 404 as an unknown
  // path.
  if (address?.pathname !== "/checkout") return send(response, 404, page("Такой страницы нет"));
  const fields = request.method === "POST" ? new URLSearchParams(await text(request)) : address.searchParams;
  const payable = findPayable(fields.get("invoice") ?? "");
  if (!payable) return send(response, 404, page("Счет не найден или больше не действует"));

  // A decision counts only when posted. A link with decision=pay in its query just shows the form,
  // so opening or reloading an address pays nothing.
  const decision = request.method === "POST" ? fields.get("decision") : null;
  // A refusal leaves the Payable untouched, so the payer can open the checkout again and pay after
  // all.
  if (decision === "refuse") return send(response, 200, outcomePage("fail", "Банк отклонил платеж", payable));
  if (decision === "pay") payable.pay();
  // An invoice that was paid earlier shows its success at once, without offering the form a second
  // time.
  if (decision === "pay" || payable.isPaid) return send(response, 200, outcomePage("success", "Оплачено", payable));
  send(response, 200, formPage(fields.get("invoice") ?? "", payable));
}

/**
 * Both buttons send the same form, and the value of the pressed one becomes `decision`. The total
 * is in kopecks, so 12345 is shown as 123,45 with the rouble sign.
 */
function formPage(invoiceId: string, { number, total }: Payable): string {
  return page(
    "Оплата картой",
    `<p>Счет ${number}</p><p class="sum">${rubles.format(total / 100)}</p>
    <form method="post" action="/checkout">
      <input type="hidden" name="invoice" value="${encodeURIComponent(invoiceId)}">
      <p class="card"><span>Учебная карта</span><b>•••• •••• •••• 0142</b></p>
      <button name="decision" value="pay">Оплатить</button>
      <button class="plain" name="decision" value="refuse">Отказ банка</button>
    </form>`,
  );
}

/** Tells the page around the frame, which asks the messenger what is true. */
function outcomePage(outcome: "success" | "fail", heading: string, { number, total }: Payable): string {
  // Made anew for each page. The same value stands in the policy and on the script, which is what
  // lets this one script run.
  const nonce = randomBytes(16).toString("base64url");
  // The message carries the outcome but neither invoice nor sum. When the page stands in a window
  // of its own, `parent` is that same window, and the message reaches nobody else.
  const news = JSON.stringify({ type: `velmo:robokassa:${outcome}` });
  const text = `<p>Счет ${number} · ${rubles.format(total / 100)}</p><p>Вернитесь в Велмо: окно можно закрыть.</p>`;
  return page(heading, `${text}<script nonce="${nonce}">parent.postMessage(${news}, "*")</script>`, nonce);
}

function page(heading: string, content = "", nonce = ""): string {
  // Everything is forbidden except inline styles and forms sent to this origin. Without a nonce
  // the script-src part falls away and default-src 'none' blocks scripts, as on the form page.
  // Forms need their own rule because default-src does not cover them.
  const policy = `default-src 'none'; style-src 'unsafe-inline'; form-action 'self'${nonce && `; script-src 'nonce-${nonce}'`}`;
  return `<!doctype html>
<html lang="ru">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${policy}">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${heading}</title>
<style>${PAYMENT_STYLE}</style>
<main><h1>${heading}</h1>${content}</main>
<footer>Учебная страница локального сервера: деньги не списываются.</footer>
</html>`;
}

/**
 * The same address shows a form before payment and a success after it, so a stored copy could show
 * the wrong one; hence no-store.
 */
function send(response: ServerResponse, status: number, html: string): void {
  response.writeHead(status, {
    "Content-Type": "text/html; charset=utf-8",
    "Cache-Control": "no-store",
    "X-Content-Type-Options": "nosniff",
  });
  response.end(html);
}
