/*
 * Builds the HTML of the sign-in pages shown for an identity provider: one where a work account is
 * picked, one that closes the visit with a message. Both hand their own content to one frame,
 * which adds the head, the inlined stylesheet and the headers and returns a finished reply with
 * status 200.
 */
import { readFileSync } from "node:fs";
import { Reply } from "../http/replies.ts";
import type { Provider, WorkAccount } from "./directory.ts";

// Every text on these pages is the server's own; nothing from a request is written into them.

const STYLE = readFileSync(new URL("providerPages.css", import.meta.url), "utf8");

/**
 * The form has no action, so it posts back to the page's own address, with the pressed button as
 * its only field: `email` for an account or `cancel` with 1. It is sent as multipart because
 * `readRequestBody` takes any other type for JSON. An empty `objection` leaves no paragraph.
 */
export function accountChoicePage({ name, accounts }: Provider, objection = ""): Reply {
  return page(
    name,
    `<h1>Выберите учётную запись</h1>
    <p>Чтобы продолжить в Велмо Мессенджере</p>
    ${objection && `<p class="objection" role="alert">${objection}</p>`}
    <form method="post" enctype="multipart/form-data">
      ${accounts.map(accountButton).join("")}
      <button class="plain" name="cancel" value="1">Отменить вход</button>
    </form>`,
  );
}

export function closingPage(organisation: string, heading: string, text: string, returnLink?: string): Reply {
  const wayBack = returnLink ? `<a class="return" href="${returnLink.replaceAll("&", "&amp;")}">Открыть Велмо</a>` : "";
  return page(organisation, `<h1>${heading}</h1><p>${text}</p>${wayBack}`);
}

function accountButton({ email, firstName, lastName, note }: WorkAccount): string {
  return `<button class="account" name="email" value="${email}">
    <span class="initials" aria-hidden="true">${firstName[0]}${lastName[0]}</span>
    <span><strong>${firstName} ${lastName}</strong> <small>${email}</small> <small>${note}</small></span>
  </button>`;
}

function page(organisation: string, content: string): Reply {
  // Styles are allowed inline because the stylesheet is written into the page; a script, font or
  // image added here would be blocked until the policy names it.
  const headers = {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy":
      "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
    "Referrer-Policy": "no-referrer",
  };
  const html = `<!doctype html>
    <html lang="ru">
      <meta charset="utf-8">
      <meta name="viewport" content="width=device-width, initial-scale=1">
      <title>${organisation} · Единый вход</title>
      <style>${STYLE}</style>
      <main>
        <header>
          <svg viewBox="0 0 24 24" aria-hidden="true"><path d="M12 4v16M5.1 8l13.8 8M5.1 16l13.8-8"/></svg>
          <span><strong>${organisation}</strong><small>Единый вход</small></span>
        </header>
        ${content}
      </main>
      <footer>Учебная страница локального сервера: пароль не нужен.</footer>
    </html>`;
  return new Reply(200, headers, html);
}
