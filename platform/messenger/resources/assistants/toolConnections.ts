import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { newSecret } from "../../accounts/sessions.ts";
import { Reply } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";

type Tool = keyof typeof TOOLS;

export interface ToolConnections {
  isConnected(userId: string, tool: Tool): boolean;
  /** A page at which that user grants access. It serves once. */
  signInAddress(userId: string, tool: Tool): string;
}

const PATH = "/v1/tools/authorize";
const STYLE = readFileSync(new URL("../../corporate/providerPages.css", import.meta.url), "utf8");

const TOOLS = {
  calendar: { name: "Календарь", access: "видеть ваши встречи", completion: "calendar-auth-complete" },
  bitrix24: { name: "CRM", access: "читать ваши сделки", completion: "bitrix-auth-complete" },
};

/** Stands in for the outside services that an assistant may use, and for their pages that ask for consent. */
export function toolConnections(messenger: Messenger): ToolConnections {
  const { connected, tickets } = messenger.keep("toolConnections", () => ({
    connected: new Set<string>(),
    tickets: new Map<string, { userId: string; tool: Tool }>(),
  }));
  const expired = () =>
    page("Подключение", "<h1>Ссылка больше не действует</h1><p>Закройте это окно и повторите запрос ассистенту.</p>");

  messenger.publicRoute(`GET ${PATH}/:ticket`, (request) => {
    const ticket = tickets.get(request.param("ticket"));
    if (!ticket) return expired();
    const { name, access } = TOOLS[ticket.tool];
    return page(
      name,
      `<h1>Разрешить доступ?</h1><p>Ассистент Вера сможет ${access}, но ничего не изменит.</p>
      <form method="post" enctype="multipart/form-data">
        <button class="return" name="allow" value="1">Разрешить</button>
      </form>`,
    );
  });

  messenger.publicRoute(`POST ${PATH}/:ticket`, (request) => {
    const ticket = tickets.get(request.param("ticket"));
    if (!ticket) return expired();
    tickets.delete(request.param("ticket"));
    connected.add(`${ticket.userId} ${ticket.tool}`);
    const { name, completion } = TOOLS[ticket.tool];
    // The news holds no secret, and the client's origin differs between a browser and the desktop.
    const script = `(opener ?? parent).postMessage({ type: "${completion}" }, "*")`;
    return page(name, "<h1>Доступ разрешён</h1><p>Это окно можно закрыть.</p>", script);
  });

  return {
    isConnected: (userId, tool) => connected.has(`${userId} ${tool}`),
    signInAddress(userId, tool) {
      const ticket = newSecret();
      tickets.set(ticket, { userId, tool });
      return `${messenger.origin}${PATH}/${ticket}`;
    },
  };
}

/** Every text on it is the server's own; nothing from a request is written into it. */
function page(service: string, content: string, script = ""): Reply {
  const headers = {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy": `default-src 'none'; style-src 'unsafe-inline'; script-src 'sha256-${hash("sha256", script, "base64")}'`,
    "Referrer-Policy": "no-referrer",
  };
  const html = `<!doctype html>
    <html lang="ru">
      <meta charset="utf-8">
      <meta name="viewport" content="width=device-width, initial-scale=1">
      <title>${service} · Доступ для ассистента</title>
      <style>${STYLE} .return:hover { background: var(--brand); }</style>
      <main>
        <header><span><strong>${service}</strong><small>Доступ для ассистента</small></span></header>
        ${content}
      </main>
      <footer>Учебная страница локального сервера: пароль не нужен.</footer>
      <script>${script}</script>
    </html>`;
  return new Reply(200, headers, html);
}
