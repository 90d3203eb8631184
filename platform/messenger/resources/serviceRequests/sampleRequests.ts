import { addUser } from "../../accounts/users.ts";
import { seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, sampleId, type PersonKey } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { queueIn, type QueueFolder } from "../clientService/storedQueue.ts";
import { QUEUES } from "../clientService/sampleQueues.ts";
import { addServiceChat, newRequest, noteMessage, placeInFolder } from "./serviceCourse.ts";
import { addVisitedSpace, PRINTER } from "./sampleVisitedSpace.ts";
import type { ServiceChat, StoredRequest } from "./storedService.ts";

interface Story {
  client: string;
  provider?: string;
  queue: keyof typeof QUEUES;
  /** Minutes ago, and who wrote: the client where nobody is named. */
  lines: [ago: number, text: string, who?: PersonKey][];
  responsible?: PersonKey;
  /** How many of the last lines the responsible person has not read. */
  unread?: number;
  /** The newest request, as the operators have described it, and those made beside it. */
  tickets?: Partial<StoredRequest>[];
  isResolved?: boolean;
}

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const HISTORY_DAYS = 35;

// oxfmt-ignore
const STORIES: Story[] = [
  { client: "Ирина Лаврова", provider: "telegram", queue: "support", lines: [
    [12, "Здравствуйте! Я в Ереване, карта не проходит ни в одном кафе"],
    [11, "В приложении всё как обычно, деньги на месте"],
  ] },
  { client: "Геннадий Рябов", provider: "webchat", queue: "support", lines: [
    [41, "Перевёл сестре 18 400 ₽ по номеру телефона, а ей не пришло. Уже сорок минут"],
  ] },
  { client: "Ольга Мирная", provider: "vk_private_messages", queue: "support", responsible: "anna", tickets: [
    { title: "Двойное списание в «Лавке»", category: "Спорные операции", priority: "high",
      externalCase: { provider: "Jira", id: "CARD-2041", key: "CARD-2041", url: "https://jira.example.com/browse/CARD-2041" } },
  ], lines: [
    [96, "С меня дважды списали за одну покупку в «Лавке», 2 360 ₽"],
    [90, "Вижу обе операции. Вторая ещё не проведена, магазин должен её отменить. Передала коллегам и слежу", "anna"],
    [88, "Спасибо! Сколько ждать?"],
    [84, "Обычно до вечера. Напишу сама, как только вернётся", "anna"],
  ] },
  { client: "Тимофей Кузнецов", provider: "telegram", queue: "support", responsible: "denis", tickets: [
    { title: "Не приходят уведомления", category: "Приложение" },
    { title: "Сменить номер телефона", category: "Профиль" },
  ], lines: [
    [150, "После обновления телефон перестал показывать уведомления о покупках"],
    [143, "Проверьте, пожалуйста: «Настройки» → «Уведомления» → «Операции по карте»", "denis"],
    [131, "Включил, но тишина. И номер у меня новый, может, дело в нём?"],
    [126, "Да, похоже на то. Начнём с номера, завёл на это отдельную заявку", "denis"],
  ] },
  { client: "Сауле Ибраева", provider: "max", queue: "support", responsible: "timur", tickets: [{ title: "Выписка для визы", category: "Справки" }], lines: [
    [205, "Нужна выписка на английском с печатью, визовый центр просит оригинал"],
    [196, "Подготовим сегодня. Заберёте в отделении на Баумана?", "timur"],
    [190, "Да, после шести"],
    [188, "Договорились, к шести будет на стойке", "timur"],
  ] },
  { client: "Северный ветер, ООО", provider: "webchat", queue: "acquiring", responsible: "pavel", unread: 2, tickets: [
    { title: "Терминал на складе теряет связь", category: "Терминалы", priority: "high" },
    { title: "Возврат покупателю от 12 числа", category: "Возвраты" },
  ], lines: [
    [260, "Добрый день! Терминал на складе в Мурманске второй день теряет связь"],
    [248, "Добрый день! Посмотрел журнал: пропадает мобильная сеть. Пришлём вам второй SIM-модуль", "pavel"],
    [240, "Отлично. И ещё у нас завис возврат покупателю от 12 числа"],
    [233, "Вижу его, отправил на ручную проверку", "pavel"],
    [27, "Модуль поставили, полдня работало"],
    [26, "Терминал снова пишет «нет связи», а у нас очередь на погрузку"],
  ] },
  { client: "Кофейня «Зерно»", provider: "telegram", queue: "acquiring", lines: [
    [19, "Открываем вторую точку на Рубинштейна. Можно перенести туда старый терминал или нужен новый договор?"],
  ] },
  { client: "Пекарня «Горячий хлеб»", provider: "telegram", queue: "acquiring", responsible: "marina", tickets: [{ title: "Выплата за субботу", category: "Выплаты" }], lines: [
    [310, "Не пришла выплата за субботу, обычно к десяти уже на счёте"],
    [301, "Суббота ушла одной выплатой с воскресеньем, ждите до 14:00", "marina"],
    [180, "Пришло, но на 1 200 меньше"],
    [174, "Это комиссия за возврат в воскресенье. Пришлю расшифровку", "marina"],
  ] },
  { client: PRINTER.name, queue: "acquiring", responsible: "olga", tickets: [{ title: "Оплата тиража картой", category: "Терминалы" }], lines: [
    [420, "Хотим принимать карты прямо в цеху. С чего начать?"],
    [411, "Лев, здравствуйте! С заявки: вышлю её сюда, заполнить минут на пять", "olga"],
  ] },
  { client: "Руслан Гайнутдинов", provider: "webchat", queue: "mortgage", lines: [
    [74, "Одобрили 7,2 млн, а квартира подорожала до 7,9. Можно увеличить сумму без новой анкеты?"],
  ] },
  { client: "Дарья и Егор Черновы", provider: "telegram", queue: "mortgage", responsible: "aliya", tickets: [{ title: "Оценка квартиры", category: "Документы" }], lines: [
    [1300, "Оценщик приехал, отчёт обещает завтра. Что дальше?"],
    [1288, "Дальше страховка: пришлю три предложения на выбор", "aliya"],
  ] },
  { client: "Маргарита Вяземская", provider: "max", queue: "premium", responsible: "aliya", tickets: [{ title: "Ячейка в отделении на Невском", category: "Ячейки" }], lines: [
    [52, "Алия, добрый вечер. Мне нужна ячейка на Невском с пятницы, на месяц"],
    [47, "Добрый вечер! Забронировала среднюю, договор привезут вам в офис", "aliya"],
  ] },
  { client: "Константин Львов", provider: "telegram", queue: "premium", responsible: "sergey", lines: [
    [9, "Сергей, посмотрите, пожалуйста, договор по вкладу до завтра"],
  ] },
  ...resolved("support", [
    ["Виктория Ланская", "telegram", "anna", "Как закрыть кредитную карту?", "Закрыла, справка уже в разделе «Документы»"],
    ["Борис Окунев", "webchat", "timur", "Приложение пишет «неверный код»", "Время на телефоне отставало на час. Теперь всё хорошо"],
    ["Елена Прокопьева", "vk_private_messages", "denis", "Где ближайший банкомат с приёмом евро?", "На Садовой, 21, круглосуточно"],
    ["Артём Сизов", "telegram", "anna", "Забыл ПИН-код", "Новый можно задать в приложении: «Карта» → «ПИН-код»"],
    ["Нина Аркадьевна", "max", "denis", "Внук поставил приложение, а оно просит отпечаток", "Отпечаток можно выключить и входить по коду"],
  ]),
  ...resolved("acquiring", [
    ["Студия «Лён»", "telegram", "pavel", "Нужен чек за прошлый квартал", "Отправили сводный реестр на почту"],
    ["Автосервис «Развал»", "webchat", "ilya", "Терминал не печатает", "Заменили ленту: прежняя была вставлена обратной стороной"],
    ["Цветы на Лесной", "telegram", "timur", "Как вернуть деньги за букет?", "«Возврат» → номер чека → сумма. Получилось с первого раза"],
  ]),
];

const clientId = (name: string) => (name === PRINTER.name ? PRINTER.id : sampleId(`client ${name}`));

export const SAMPLE_CLIENT_IDS: ReadonlySet<string> = new Set(STORIES.map(({ client }) => clientId(client)));

/** The chat in which this client writes to the bank. */
export function sampleServiceChat(client: string): { id: string; title: string } {
  return { id: sampleId(`service chat ${client}`), title: client };
}

/** The bank's clients of today, a month of what they had asked before, and a space in which its people are clients. */
export function addSampleRequests(organisation: Organisation, now: number): void {
  addVisitedSpace(organisation, now);
  for (const [index, story] of STORIES.entries()) {
    const chat = playStory(organisation, story, now);
    addHistory(chat, lineOf(organisation, story), index, now);
  }
}

function playStory(organisation: Organisation, story: Story, now: number): ServiceChat {
  const { client: name, provider, lines, responsible, unread = 0, tickets = [] } = story;
  const id = clientId(name);
  const client = organisation.users.get(id) ?? addUser(organisation, { id, isGuest: true, firstName: name });
  const space = organisation.spaces.get(BANK_SPACE_ID);
  if (!space) throw new Error("The sample has no bank");
  const line = lineOf(organisation, story);
  const createdAt = now - (HISTORY_DAYS + 1) * DAY;
  const chat = addServiceChat(organisation, { ...sampleServiceChat(name), client, space, line, provider, createdAt });
  const { service } = chat;
  if (responsible) service.responsibleId = PEOPLE[responsible].id;
  for (const [ago, body, who] of lines) {
    const seat = seatIn(organisation, chat.id, who ? PEOPLE[who].id : id);
    noteMessage(organisation, chat, storeMessage(organisation, seat, { body, createdAt: now - ago * MINUTE }));
  }
  const [first] = service.requests;
  for (const [index, ticket] of tickets.entries()) {
    if (index === 0 && first) Object.assign(first, ticket);
    else
      service.requests.push({ ...newRequest("", line, chat.lastPostedAt), answeredAt: chat.lastPostedAt, ...ticket });
  }
  for (const member of chat.members.values()) {
    const hasUnread = member.user.id === service.responsibleId && unread > 0;
    member.readAt = (hasUnread ? chat.messages.at(-unread - 1)?.createdAt : undefined) ?? chat.lastPostedAt;
  }
  if (story.isResolved) {
    service.status = "resolved";
    for (const request of service.requests) finish(request, chat.lastPostedAt + 5 * MINUTE, service.responsibleId);
    placeInFolder(space, chat);
  }
  return chat;
}

/** Some days are busier than others, and always the same ones. */
function addHistory({ service }: ServiceChat, line: QueueFolder, place: number, now: number): void {
  const team = line.queue.team_member_ids;
  for (let day = 1; day <= HISTORY_DAYS; day++) {
    const draw = (place * 7 + day * 13) % 29;
    if (draw % 4 !== 0) continue;
    const createdAt = now - day * DAY + (draw - 14) * 20 * MINUTE;
    const answeredAt = createdAt + (2 + (draw % 11) * 2) * MINUTE;
    const request = { ...newRequest("", line, createdAt), answeredAt };
    finish(request, answeredAt + (15 + draw * 9) * MINUTE, team[draw % team.length]);
    service.requests.push(request);
  }
}

function finish(request: StoredRequest, resolvedAt: number, resolvedById?: string): void {
  Object.assign(request, { resolvedAt, resolvedById });
}

function lineOf(organisation: Organisation, { queue }: Story): QueueFolder {
  const space = organisation.spaces.get(BANK_SPACE_ID);
  if (!space) throw new Error("The sample has no bank");
  return queueIn(space, QUEUES[queue].id);
}

type Ended = [client: string, provider: string, operator: PersonKey, question: string, answer: string];

function resolved(queue: keyof typeof QUEUES, ended: Ended[]): Story[] {
  return ended.map(([client, provider, responsible, question, answer], index) => {
    const ago = 1500 + index * 700;
    const lines: Story["lines"] = [
      [ago, question],
      [ago - 8, answer, responsible],
      [ago - 6, "Спасибо!"],
    ];
    return { client, provider, queue, responsible, lines, isResolved: true };
  });
}
