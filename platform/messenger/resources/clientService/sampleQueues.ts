/*
 * Gives the bank's space its queue folders and the folder for resolved requests. The ids and
 * titles are made when the module loads, so other samples can refer to a queue without looking it
 * up in the space. addSampleQueues then joins each title with its plan, and NEW_QUEUE supplies
 * what the plan leaves out.
 */
import type { Organisation } from "../../organisation.ts";
import { PEOPLE, sampleId, type PersonKey } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { NEW_QUEUE, type StoredQueue } from "./storedQueue.ts";

export const QUEUES = {
  support: queue("Поддержка"),
  acquiring: queue("Эквайринг"),
  mortgage: queue("Ипотека"),
  premium: queue("Премиум"),
};

export const RESOLVED = queue("Обработанные");

interface Plan {
  team: PersonKey[];
  /** Only the team sees the folder. */
  isStrict?: boolean;
  /**
   * Laid over the defaults last, so a key given here also beats the common archive and the team.
   */
  settings: Partial<StoredQueue>;
}

/**
 * Keyed by the names in QUEUES, so a queue added there without a plan does not compile. The order
 * here is the order of the folders.
 */
const PLANS: Record<keyof typeof QUEUES, Plan> = {
  support: {
    team: ["anna", "denis", "pavel", "timur"],
    settings: {
      sla_first_response_minutes: 15,
      sla_resolution_minutes: 240,
      business_hours: { mon_fri: "08:00-22:00", sat_sun: "10:00-18:00" },
      public_enabled: true,
      public_description: "Карты, переводы, приложение. Отвечаем каждый день с 8 до 22",
      public_call_enabled: true,
      public_sort_order: 10,
    },
  },
  acquiring: {
    team: ["pavel", "marina", "denis", "ilya", "olga", "timur"],
    isStrict: true,
    settings: {
      sla_first_response_minutes: 30,
      sla_resolution_minutes: 480,
      skills: ["терминалы", "возвраты"],
      public_enabled: true,
      public_title: "Бизнесу: терминалы и платежи",
      public_description: "Подключение терминалов, возвраты и выплаты",
      public_sort_order: 20,
    },
  },
  mortgage: {
    team: ["marina", "aliya", "olga", "viktor"],
    isStrict: true,
    settings: { resolved_archive_folder_id: "" },
  },
  premium: {
    team: ["aliya", "marina", "sergey"],
    isStrict: true,
    settings: {
      default_priority: "high",
      default_responsible_user_id: PEOPLE.aliya.id,
      sla_first_response_minutes: 10,
      sla_resolution_minutes: 120,
      show_assigned_to_others: false,
    },
  },
};

/** The bank answers its clients in four queues, two of which are open to visitors. */
export function addSampleQueues(organisation: Organisation): void {
  const bank = organisation.spaces.get(BANK_SPACE_ID);
  if (!bank) return;
  bank.publicServiceEnabled = true;
  bank.description = "Поддержка Северного банка. Поможем с картами, терминалами и ипотекой каждый день с 8 до 22.";
  for (const key of Object.keys(PLANS) as (keyof typeof QUEUES)[]) {
    const { team, isStrict, settings } = PLANS[key];
    // The same ids make the queue's team and, for a strict plan, the folder's members. Support is
    // not strict: its four people are a team, but the folder has no member list.
    const memberIds = team.map((person) => PEOPLE[person].id);
    // Mortgage names resolved_archive_folder_id in its settings, which therefore replaces
    // RESOLVED.id for that queue alone.
    bank.folders.push({
      ...QUEUES[key],
      conversationIds: [],
      memberIds: isStrict ? memberIds : undefined,
      queue: { ...NEW_QUEUE, resolved_archive_folder_id: RESOLVED.id, team_member_ids: memberIds, ...settings },
    });
  }
  // Without a queue field this folder is not taken for a queue itself.
  bank.folders.push({ ...RESOLVED, conversationIds: [] });
}

/**
 * The id is made from the title, so each folder needs a title of its own.
 */
function queue(title: string) {
  return { id: sampleId(`folder ${title}`), title };
}
