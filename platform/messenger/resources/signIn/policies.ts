import { Refusal, Reply } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";

const DOCUMENTS = {
  terms: [
    "Условия использования",
    "Это пробный сервер Велмо на вашем компьютере. Все люди и переписки в нём вымышлены.",
  ],
  privacy: ["Политика конфиденциальности", "Всё, что вы пишете и загружаете, остаётся на этом компьютере."],
  safety: ["Правила безопасности", "Код входа одинаков для всех, поэтому не храните здесь ничего секретного."],
  "account-deletion": ["Удаление аккаунта", "Аккаунты пробного сервера исчезают вместе с его файлом состояния."],
};

export function policies(messenger: Messenger): void {
  const { organisation } = messenger;

  const policyRecord = ({ user, origin }: SignedRequest) => ({
    terms_version: String(organisation.termsEdition),
    terms_accepted: user.acceptedTermsEdition === organisation.termsEdition,
    terms_url: `${origin}/legal/terms`,
    privacy_url: `${origin}/legal/privacy`,
    safety_url: `${origin}/legal/safety`,
  });

  messenger.routeBeforeTerms("GET /v1/policies/current", policyRecord);

  messenger.routeBeforeTerms("POST /v1/policies/accept", (request) => {
    if (request.body.text("terms_version") !== String(organisation.termsEdition)) {
      throw new Refusal(409, "terms_version_outdated", "Условия обновились. Ознакомьтесь с новой редакцией.");
    }
    request.user.acceptedTermsEdition = organisation.termsEdition;
    return policyRecord(request);
  });

  for (const [name, [title, text]] of Object.entries(DOCUMENTS)) {
    const page = `<!doctype html><html lang="ru"><meta name="viewport" content="width=device-width"><title>${title}</title>
      <body style="max-width: 40em; margin: 4em auto; padding: 0 1em; font: 17px/1.5 system-ui"><h1>${title}</h1><p>${text}</p>`;
    messenger.publicRoute(
      `GET /legal/${name}`,
      () => new Reply(200, { "Content-Type": "text/html; charset=utf-8" }, page),
    );
  }
}
