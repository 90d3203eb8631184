import { randomUUID } from "node:crypto";
import { addUser, userById } from "../accounts/users.ts";
import { shippedFile } from "../fileStore.ts";
import type { Folder, Organisation, Role, StoredFile, User } from "../organisation.ts";
import { addMediaChat } from "../resources/attachments/sampleMedia.ts";
import { addSampleDiscussions } from "../resources/discussions/sampleDiscussions.ts";
import { addBotChat } from "../resources/bots/sampleBot.ts";
import { addSampleQueues } from "../resources/clientService/sampleQueues.ts";
import { addSampleRequests } from "../resources/serviceRequests/sampleRequests.ts";
import { addStickerChat } from "../resources/stickers/sampleStickers.ts";
import { addEventChats } from "../resources/eventRuns/sampleEvent.ts";
import { addSampleSharedContent } from "../resources/sharedContent/sampleSharedContent.ts";
import { DIRECT_SCRIPTS } from "./directScripts.ts";
import { CHATS, PEOPLE, sampleId, type SampleChat } from "./facts.ts";
import { generateChats, type GeneratedSize } from "./generated.ts";
import { BANK_SPACE_ID, GROUP_SCRIPTS } from "./groupScripts.ts";
import { playScript } from "./script.ts";

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** A made-up bank in the week of a launch. With a size, its people get generated chats instead. */
export function sampleOrganisation(now: number, generated?: GeneratedSize): Organisation {
  const organisation: Organisation = {
    instanceId: randomUUID(),
    title: "Северный банк",
    termsEdition: 1,
    users: new Map(),
    spaces: new Map(),
    conversations: new Map(),
    messages: new Map(),
    messagesByAttachment: new Map(),
  };
  addPeople(organisation, now);
  if (generated) {
    generateChats(organisation, generated, now);
    return organisation;
  }
  addBankSpace(organisation, now);
  addSampleQueues(organisation);
  addSampleRequests(organisation, now);
  for (const script of [...GROUP_SCRIPTS, ...DIRECT_SCRIPTS]) playScript(organisation, script, now);
  addMediaChat(organisation, now);
  addSampleSharedContent(organisation, now);
  addEventChats(organisation, now);
  addStickerChat(organisation, now);
  addBotChat(organisation, now);
  addSampleDiscussions(organisation, now);
  userById(organisation, PEOPLE.pavel.id).folders.push(
    folder("Срочное", [CHATS.duty, CHATS.pavelMarina]),
    folder("Запуск", [CHATS.launch, CHATS.development, CHATS.assistant]),
  );
  return organisation;
}

function addPeople(organisation: Organisation, now: number): void {
  const returnDay = new Date(now + 10 * DAY).setHours(0, 0, 0, 0);
  const particulars: Record<string, Partial<User>> = {
    vera: { isVirtual: true },
    viktor: { isModerator: true },
    anna: { appearsOnline: true },
    olga: { appearsOnline: true },
    timur: { appearsOnline: true, appearsOnCall: true },
    ilya: {
      availability: {
        kind: "away",
        message: "На встрече с подрядчиком",
        startsAt: now - HOUR / 3,
        expiresAt: now + 4 * HOUR,
        revision: 1,
      },
    },
    marina: {
      appearsOnline: true,
      availability: { kind: "available", message: "сегодня в отделении на Невском", revision: 1 },
      externalIdentities: [
        {
          bridge_id: sampleId("bridge site"),
          bridge_title: "Сайт банка",
          provider: "webchat",
          provider_user_id: "40817",
          username: "m.larina",
          email: "larina@example.com",
          signed: true,
        },
      ],
    },
    sergey: {
      lastSeenAt: now - DAY,
      availability: {
        kind: "vacation",
        message: "По срочному — Алия Ахметова",
        startsAt: now - 6 * HOUR,
        expiresAt: returnDay,
        revision: 1,
      },
    },
  };
  for (const [key, { name: _name, ...person }] of Object.entries(PEOPLE)) {
    addUser(organisation, {
      ...person,
      photo: picture(`person-${key}.svg`),
      photoVersion: 1,
      profileCompletedAt: now - 90 * DAY,
      acceptedTermsEdition: organisation.termsEdition,
      lastSeenAt: now - HOUR / 6,
      ...particulars[key],
    });
  }
}

function addBankSpace(organisation: Organisation, now: number): void {
  const roles = new Map<string, Role>(Object.values(PEOPLE).map(({ id }) => [id, "member"]));
  organisation.spaces.set(BANK_SPACE_ID, {
    id: BANK_SPACE_ID,
    title: organisation.title,
    description: "Рабочее пространство сотрудников банка",
    photo: picture("space-north.svg"),
    photoVersion: 1,
    ownerId: PEOPLE.pavel.id,
    createdAt: now - 90 * DAY,
    roles: roles.set(PEOPLE.pavel.id, "owner").set(PEOPLE.marina.id, "admin"),
    folders: [folder("Розница", [CHATS.launch, CHATS.development])],
  });
}

function folder(title: string, chats: SampleChat[]): Folder {
  return { id: sampleId(`folder ${title}`), title, conversationIds: chats.map(({ id }) => id) };
}

function picture(name: string): StoredFile {
  return shippedFile(`sample/pictures/${name}`, "image/svg+xml");
}
