import { addUser } from "../../accounts/users.ts";
import type { Organisation, StoredSpace } from "../../organisation.ts";
import { sampleId } from "../../sample/facts.ts";
import { NEW_QUEUE, type StoredQueue } from "../clientService/storedQueue.ts";

/** Runs the print shop that makes the bank's cards. Played by the server. */
export const PRINTER = {
  id: sampleId("person Лев Дорохин"),
  phone: "+79990000161",
  firstName: "Лев",
  lastName: "Дорохин",
  name: "Лев Дорохин",
};

export const PRINT_SHOP = { id: sampleId("space Полярный круг"), title: "Типография «Полярный круг»" };

export const PRINT_SHOP_LINES = {
  orders: { id: sampleId("folder Заказы и тиражи"), title: "Заказы и тиражи" },
  accounts: { id: sampleId("folder Счета и документы"), title: "Счета и документы" },
  duty: { id: sampleId("folder Дежурный технолог"), title: "Дежурный технолог" },
};

/** A space that none of the bank's people belong to: here they are the clients. */
export function addVisitedSpace(organisation: Organisation, now: number): void {
  const createdAt = now - 400 * 86_400_000;
  const { name: _name, ...printer } = PRINTER;
  addUser(organisation, { ...printer, profileCompletedAt: createdAt, acceptedTermsEdition: organisation.termsEdition });
  const line = (key: keyof typeof PRINT_SHOP_LINES, settings: Partial<StoredQueue>) => ({
    ...PRINT_SHOP_LINES[key],
    conversationIds: [],
    queue: { ...NEW_QUEUE, public_enabled: true, ...settings },
  });
  const space: StoredSpace = {
    ...PRINT_SHOP,
    description: "Печать карт, конвертов и буклетов. Отвечаем с 9 до 19 по Москве",
    ownerId: PRINTER.id,
    createdAt,
    photoVersion: 0,
    roles: new Map([[PRINTER.id, "owner"]]),
    publicServiceEnabled: true,
    folders: [
      line("orders", {
        public_description: "Сроки, макеты и доставка тиража",
        public_call_enabled: true,
        public_sort_order: 1,
      }),
      line("accounts", { public_description: "Счета, акты и договоры", public_sort_order: 2 }),
      line("duty", {
        public_description: "Если печать нужно остановить прямо сейчас",
        public_chat_enabled: false,
        public_call_enabled: true,
        public_sort_order: 3,
      }),
    ],
  };
  organisation.spaces.set(space.id, space);
}
