/*
 * Keeps the memo of each chat in the messenger's store, with all its texts and the changes asked
 * for. The last text is the current one, and a change adds a text instead of rewriting one, so an
 * earlier revision can still be looked up by its index. A memo comes into being when it is first
 * asked for.
 */
import type { MemoOperation } from "../../../../client/records/memo.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation } from "../../organisation.ts";
import { CHATS } from "../../sample/facts.ts";
import { EMPTY_MEMO } from "./memoText.ts";

/**
 * Holds all that the queue needs once the request is gone. For a replacement, base is the full
 * text it was written on; for a checklist line, task is the text without its tick box.
 */
export type MemoChange =
  | { kind: "replace"; markdown: string; base: string }
  | { kind: "checklist"; line: number; task: string; checked: boolean }
  | { kind: "access"; spaceOnly: boolean }
  | { kind: "append" | "enrich"; section: string; lines: string[] };

export interface StoredOperation {
  /**
   * The part that clients see; the other fields stay on the server.
   */
  record: MemoOperation;
  userId: string;
  change: MemoChange;
  /**
   * Goes up after the wait and before the outcome, so it is 1 while the first outcome is worked
   * out.
   */
  attempts: number;
  failedAt?: number;
}

export interface StoredMemo {
  /** One for each revision, from 0. */
  texts: string[];
  /**
   * Missing until the first change, except in the sample memo, which takes the time of the chat's
   * last post.
   */
  updatedAt?: number;
  /** By user and client request id, in the order of the queue. */
  operations: Map<string, StoredOperation>;
}

const LAUNCH_MEMO = `# Факты
- За неделю пилота выдана **1 071 карта**, на 5% выше плана.
- Мурманск отстаёт на 21%: уведомления ушли на старые номера.
- С понедельника вход в тестовый контур только по корпоративной записи.

# Принятые решения
- Первым тиражом печатаем **«Полярный день»**: 7 голосов из 12.
- Правление открываем фотографией рассвета на Алтае.

# План
Пилот две недели, тираж сразу после правления, реклама через десять дней.
- [x] Исправить оплату в метро — Илья
- [x] Разослать памятку отделениям — Павел
- [ ] Собрать экран с цифрами для правления **к 14:30** — Павел
- [ ] Обзвонить клиентов в Мурманске — Анна
- [ ] Отдать чистовой макет в типографию — Ольга

# Полезное
## Документы
[Цифры пилота](https://wiki.example.com/sever/pilot), обновляются каждое утро.

## Типография
Виктор Беляев, по будням до 18:00. Макет принимают за десять дней до тиража.
`;

/**
 * Stores a new memo at once, so that later calls change the same object and not a fresh one.
 */
export function memoOf(messenger: Messenger, { id, lastPostedAt }: Conversation): StoredMemo {
  const memos = storedMemos(messenger);
  const isSample = id === CHATS.launch.id;
  const memo = memos.get(id) ?? {
    texts: [isSample ? LAUNCH_MEMO : EMPTY_MEMO],
    updatedAt: isSample ? lastPostedAt : undefined,
    operations: new Map(),
  };
  memos.set(id, memo);
  return memo;
}

export function storedMemos(messenger: Messenger): Map<string, StoredMemo> {
  return messenger.keep("memos", () => new Map<string, StoredMemo>());
}

/**
 * memoOf starts a memo with one text, so the empty string is only a fallback.
 */
export function memoText({ texts }: StoredMemo): string {
  return texts.at(-1) ?? "";
}
