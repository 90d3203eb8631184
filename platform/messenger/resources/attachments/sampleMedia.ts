import type { MessageGif } from "../../../../client/records/message.ts";
import { seatIn } from "../../chats/membership.ts";
import { storeMessage, type MessageContent } from "../../chats/posting.ts";
import { shippedFile } from "../../fileStore.ts";
import type { OfficeKind, Organisation, StoredAttachment, StoredFile } from "../../organisation.ts";
import { PEOPLE, sampleId, type PersonKey, type SampleChat } from "../../sample/facts.ts";
import { playScript } from "../../sample/script.ts";

type Line = [who: PersonKey, content: Partial<MessageContent>];

export const MEDIA_CHAT: SampleChat = { id: sampleId("chat media"), title: "Дизайн и материалы" };
/** Stands in for a catalogue. */
export const SAMPLE_GIF: MessageGif = {
  id: "launched",
  title: "Запустили!",
  url: "/v1/gifs/launched",
  mime_type: "image/gif",
  width: 320,
  height: 200,
};

const MEMBERS: PersonKey[] = ["olga", "pavel", "marina", "aliya", "ilya"];
const LINE_SPACING_MS = 7 * 60_000;
const VOICE_MS = 4260;

export function sampleGif(): StoredFile {
  return sampleFile("launched.gif", "image/gif");
}

/** A chat with every kind of file in it, three days old and read by all. */
export function addMediaChat(organisation: Organisation, now: number): void {
  playScript(organisation, { ...MEDIA_CHAT, type: "group", members: MEMBERS, lines: [] }, now);
  const seatOf = (who: PersonKey) => seatIn(organisation, MEDIA_CHAT.id, PEOPLE[who].id);
  const day = new Date(now);
  day.setDate(day.getDate() - 3);
  let createdAt = day.setHours(10, 5, 0, 0);
  for (const [who, content] of lines()) {
    storeMessage(organisation, seatOf(who), { body: "", createdAt: (createdAt += LINE_SPACING_MS), ...content });
  }
  for (const who of MEMBERS) seatOf(who).member.readAt = createdAt;
}

function lines(): Line[] {
  const albumId = sampleId("message album");
  const album = [
    picture("altai-dawn.webp", "Рассвет.webp", 960, 640),
    picture("altai-lake.webp", "Озеро.webp", 720, 480),
    picture("altai-night.webp", "Ночь.webp", 720, 480),
    picture("forest.webp", "Лес.webp", 480, 480),
  ];
  const voice = (name: string) => ({
    attachments: [attachment("voice.wav", "audio/wav", name)],
    voiceDurationMs: VOICE_MS,
  });
  const video = attachment("card-promo.mp4", "video/mp4", "Ролик для приложения.mp4");
  const { id: sender_id, name: sender_label } = PEOPLE.sergey;
  const forwardedFrom = { message_id: sampleId("message print run"), sender_id, sender_label };
  return [
    ["olga", { id: albumId, body: "Вот из этой поездки на Алтай и выросла наша карта", attachments: album }],
    ["pavel", { body: "Рассвет берём на лицевую сторону", replyToId: albumId }],
    ["marina", { body: "А это для баннера в отделениях", attachments: [picture("city.webp", "Город.webp", 480, 480)] }],
    ["aliya", { attachments: [{ ...attachment("winter.heic", "image/heic", "IMG_0412.HEIC"), kind: "image" }] }],
    ["pavel", { attachments: [{ ...video, kind: "video", width: 640, height: 360, playback: "ready" }] }],
    ["olga", { gif: SAMPLE_GIF }],
    [
      "marina",
      {
        ...voice("voice-1.wav"),
        transcript: {
          status: "completed",
          text: "Коллеги, коротко по запуску. Карты приехали во все пилотные отделения.",
        },
      },
    ],
    [
      "aliya",
      {
        ...voice("voice-2.wav"),
        transcript: { status: "failed", error: "Сервис расшифровки не ответил вовремя.", canRetry: true },
      },
    ],
    [
      "pavel",
      {
        body: "Памятка и тираж. Посмотрите последний раздел, там про замену карты",
        attachments: [
          attachment("branch-guide.pdf", "application/pdf", "Памятка для отделений.pdf"),
          attachment("print-run.md", "text/markdown", "Тираж.md"),
        ],
      },
    ],
    [
      "marina",
      {
        body: "Порядок выдачи и разбивка по отделениям, на согласование",
        attachments: [
          officeFile("card-rules.docx", "docx", "Выдача и замена.docx"),
          officeFile("print-run.xlsx", "xlsx", "Отделения и смета.xlsx"),
        ],
      },
    ],
    ["olga", { body: "Типография подтвердила тираж, отгрузка в пятницу", forwardedFrom }],
    ["ilya", { attachments: [attachment("branches.csv", "text/csv", "Адреса доставки.csv")] }],
  ];
}

export function picture(source: string, name: string, width: number, height: number): StoredAttachment {
  return { ...attachment(source, "image/webp", name), kind: "image", width, height };
}

/** Its preview is made when it is first opened, so that no start waits for it. */
function officeFile(source: string, kind: OfficeKind, name: string): StoredAttachment {
  return { ...attachment(source, "application/octet-stream", name), preview: { kind, status: "ready" } };
}

export function attachment(source: string, type: string, name: string): StoredAttachment {
  return { ...sampleFile(source, type), name, id: sampleId(`attachment ${name}`), kind: "file" };
}

function sampleFile(source: string, type: string): StoredFile {
  return shippedFile(`resources/attachments/samples/${source}`, type);
}
