import { PEOPLE } from "../sample/facts.ts";

// The made-up organisations behind corporate sign-on, and who works there.

export interface WorkAccount {
  email: string;
  firstName: string;
  lastName: string;
  /** Tells the visitor of the provider's page what choosing it will do. */
  note: string;
  /** The sample user to whom it is linked from the start. */
  userId?: string;
}

export interface Provider {
  id: string;
  name: string;
  domain: string;
  accounts: WorkAccount[];
}

export const WORK_ACCOUNTS = {
  pavel: colleague("p.orlov@sever.example", PEOPLE.pavel),
  marina: colleague("m.larina@sever.example", PEOPLE.marina),
  newcomer: {
    email: "n.belova@sever.example",
    firstName: "Нина",
    lastName: "Белова",
    note: "Новая сотрудница, без телефона",
  },
  partner: {
    email: "orlov@partner.example",
    firstName: "Павел",
    lastName: "Орлов",
    note: "Вторая запись, для привязки",
  },
};

export const PROVIDERS: Provider[] = [
  {
    id: "sever",
    name: "Северный банк",
    domain: "sever.example",
    accounts: [WORK_ACCOUNTS.pavel, WORK_ACCOUNTS.marina, WORK_ACCOUNTS.newcomer],
  },
  { id: "partners", name: "Партнёры и подрядчики", domain: "partner.example", accounts: [WORK_ACCOUNTS.partner] },
];

export const PROVIDER_RECORDS = PROVIDERS.map(providerRecord);

export function providerRecord({ id, name }: Provider) {
  return { id, display_name: name };
}

function colleague(email: string, { id, firstName, lastName }: (typeof PEOPLE)["pavel"]): WorkAccount {
  return { email, firstName, lastName, note: "Уже работает в Велмо", userId: id };
}
