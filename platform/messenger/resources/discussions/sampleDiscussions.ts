import { userById } from "../../accounts/users.ts";
import { seatIn } from "../../chats/membership.ts";
import { hasRead } from "../../chats/messageRecord.ts";
import { mentionsIn, storeMessage } from "../../chats/posting.ts";
import type { Conversation, Organisation } from "../../organisation.ts";
import { PEOPLE, sampleId, type PersonKey, type SampleChat } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { playScript, type Script } from "../../sample/script.ts";
import { ensureDiscussion, nameThread, threadHeadline } from "./ensureDiscussion.ts";

interface Talk {
  chat: SampleChat;
  /** The place of the discussed message in its chat. */
  post: number;
  /** A thread's; its first speaker has started it. */
  title?: string;
  /** Павел has yet to read the last comment. */
  endsUnread?: boolean;
  comments: [who: PersonKey, body: string][];
}

export const DIGEST_CHANNEL: SampleChat = { id: sampleId("chat digest"), title: "Вестник розницы" };
export const BRANCHES_GROUP: SampleChat = { id: sampleId("chat branches"), title: "Сеть отделений" };
export const SAMPLE_THREADS = { signboard: "Вывеска на Баумана", training: "Обучение кассиров" };

const COMMENT_SPACING_MS = 9 * 60_000;

// oxfmt-ignore
const SCRIPTS: Script[] = [
  {
    ...DIGEST_CHANNEL,
    type: "channel",
    spaceId: BANK_SPACE_ID,
    members: ["pavel", "marina", "aliya", "anna", "denis", "ilya", "olga", "timur"],
    unread: { denis: 2, timur: 1 },
    lines: [
      [[8, "09:30"], "pavel", "**Очереди стали короче**\n\nСреднее ожидание в отделениях — четыре минуты вместо семи. Помогла запись через приложение.", { reactions: { "👏": ["marina", "aliya", "olga"] } }],
      [[7, "11:00"], "pavel", "**Выбираем подарок к первой карте**\n\nВ финале термокружка, варежки и чехол для паспорта. Напишите в комментариях, что выбрали бы ваши клиенты.", { reactions: { "👍": ["anna", "ilya", "timur", "olga"] } }],
      [[6, "16:15"], "pavel", "С понедельника отделения работают до 20:00. График смен — у управляющих."],
    ],
  },
  {
    ...BRANCHES_GROUP,
    type: "group",
    spaceId: BANK_SPACE_ID,
    members: ["aliya", "pavel", "marina", "olga", "ilya", "timur"],
    lines: [
      [[8, "10:10"], "olga", "В Казани новую вывеску не согласовали: дом исторический, подсветка запрещена"],
      [[8, "12:40"], "aliya", "Кассиров нужно обучить до выдачи первых карт. Всего сорок человек в четырёх городах"],
      [[7, "09:05"], "timur", "Банкомат в Пскове снова принимает наличные"],
    ],
  },
];

const TALKS: Talk[] = [
  {
    chat: DIGEST_CHANNEL,
    post: 0,
    comments: [
      ["aliya", "В Казани по субботам всё ещё по десять минут. Просим второе окно"],
      ["pavel", "Принято, посмотрим на график"],
    ],
  },
  {
    chat: DIGEST_CHANNEL,
    post: 1,
    endsUnread: true,
    comments: [
      ["olga", "Варежки! С северным узором, как на карте"],
      ["timur", "В Мурманске точно варежки, а в Казани скорее кружку"],
      ["pavel", "Можем дать выбор на месте, если склад справится"],
      ["ilya", "@Павел склад справится, если тираж назовём до пятницы"],
    ],
  },
  {
    chat: BRANCHES_GROUP,
    post: 0,
    title: SAMPLE_THREADS.signboard,
    comments: [
      ["pavel", "А объёмные буквы без подсветки разрешат?"],
      ["olga", "Да, если латунь и не выше сорока сантиметров. Эскиз будет завтра"],
      ["ilya", "Подрядчик сделает за неделю"],
    ],
  },
  {
    chat: BRANCHES_GROUP,
    post: 1,
    title: SAMPLE_THREADS.training,
    comments: [
      ["aliya", "Предлагаю два созвона по часу и короткий тест"],
      ["marina", "И памятку у каждой кассы, на одну страницу"],
    ],
  },
];

/** A channel with comments and a group with threads, a week old. The posts of every channel get their views. */
export function addSampleDiscussions(organisation: Organisation, now: number): void {
  for (const script of SCRIPTS) playScript(organisation, script, now);
  const { conversation: digest } = seatIn(organisation, DIGEST_CHANNEL.id, PEOPLE.pavel.id);
  digest.channel = { revision: 1, commentsEnabled: true, authorMode: "channel" };
  for (const talk of TALKS) playTalk(organisation, talk);
  for (const chat of organisation.conversations.values()) if (chat.type === "channel") viewReadPosts(chat);
}

function playTalk(organisation: Organisation, { chat, post: place, title, endsUnread, comments }: Talk): void {
  const seatOf = (id: string, who: PersonKey) => seatIn(organisation, id, PEOPLE[who].id);
  const starter = comments[0]?.[0] ?? "pavel";
  const seat = seatOf(chat.id, starter);
  const post = seat.conversation.messages[place];
  if (!post) throw new Error(`${chat.title} has no message ${place}`);
  const discussion = ensureDiscussion(organisation, seat, post);
  if (title) nameThread(discussion, title);
  const lines: Talk["comments"] = title ? [[starter, threadHeadline(title)], ...comments] : comments;
  for (const [who, body] of lines) {
    const createdAt = discussion.lastPostedAt + COMMENT_SPACING_MS;
    const mentions = mentionsIn(body, [userById(organisation, PEOPLE.pavel.id)]);
    storeMessage(organisation, seatOf(discussion.id, who), { body, createdAt, mentions });
  }
  for (const member of discussion.members.values()) member.readAt = discussion.lastPostedAt;
  if (endsUnread) seatOf(discussion.id, "pavel").member.readAt -= 1;
}

function viewReadPosts({ messages, members }: Conversation): void {
  for (const post of messages) {
    const readers = [...members.values()].filter((member) => hasRead(member, post));
    post.viewedAt = new Map(readers.map(({ user }, place) => [user.id, post.createdAt + place * 60_000]));
  }
}
