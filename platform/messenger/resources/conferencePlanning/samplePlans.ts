import { userById } from "../../accounts/users.ts";
import type { Messenger } from "../../messenger.ts";
import { PEOPLE, type PersonKey, sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { addConference } from "../conferences/conferenceCourse.ts";
import { isoWeekday, type Series } from "./seriesTimes.ts";
import { nextMeeting, type StoredInvitation, type StoredPlan } from "./storedPlan.ts";

interface SamplePlan {
  title: string;
  description: string;
  creator: PersonKey;
  guests: PersonKey[];
  letters?: [email: string, delivery: "sent" | "failed"][];
  minutes: number;
  series: Pick<Series, "localStart" | "recurrence">;
  autoStart: boolean;
  /** The meeting of the week before, which did not take place. */
  cancelledBefore?: boolean;
}

const DAY = 86_400_000;
const TIME_ZONE = "Europe/Moscow";
const MONDAY = 1;

/** What the bank has planned. There is nothing in an organisation without the bank's space. */
export function samplePlans(messenger: Messenger): Map<string, StoredPlan> {
  const { organisation } = messenger;
  if (!organisation.spaces.has(BANK_SPACE_ID)) return new Map();
  const now = Date.now();
  const today = now - (now % DAY);
  const nextMonday = today + ((MONDAY - isoWeekday(today) + 7) % 7 || 7) * DAY;
  const plans: SamplePlan[] = [
    {
      title: "Планёрка запуска",
      description: "Статусы по карте «Север»: выпуск, отделения, приложение. Каждому по пять минут.",
      creator: "pavel",
      guests: ["marina", "aliya", "timur", "olga"],
      letters: [
        ["p.lisin@veter.example", "sent"],
        ["e.morozova@veter.example", "failed"],
      ],
      minutes: 45,
      series: {
        localStart: nextMonday + 10 * 3_600_000,
        recurrence: { frequency: "weekly", interval: 1, weekdays: [MONDAY] },
      },
      autoStart: true,
      cancelledBefore: true,
    },
    {
      title: "Тираж карты: приёмка цветопробы",
      description: "",
      creator: "marina",
      guests: ["pavel", "olga"],
      minutes: 30,
      series: { localStart: today + DAY + 15 * 3_600_000, recurrence: { frequency: "none", interval: 1 } },
      autoStart: false,
    },
  ];
  return new Map(plans.map((plan) => addSamplePlan(messenger, plan)));
}

function addSamplePlan(messenger: Messenger, sample: SamplePlan): [conferenceId: string, StoredPlan] {
  const { title, description, guests, letters = [], minutes, series, autoStart } = sample;
  const next = nextMeeting({ ...series, timeZone: TIME_ZONE, fold: 0 });
  const invitedIds = guests.map((key) => PEOPLE[key].id);
  const { id } = addConference(messenger, {
    id: sampleId(`conference ${title}`),
    title,
    description,
    creator: userById(messenger.organisation, PEOPLE[sample.creator].id),
    spaceId: BANK_SPACE_ID,
    invitedIds: new Set(invitedIds),
    plannedMinutes: minutes,
    plannedStartAt: next.startsAt,
  });
  const invitations: StoredInvitation[] = [
    ...invitedIds.map((userId) => ({ id: sampleId(`invitation ${id} ${userId}`), userId, status: "active" as const })),
    ...letters.map(([email, delivery]) => ({
      id: sampleId(`invitation ${id} ${email}`),
      email,
      delivery,
      status: "active" as const,
    })),
  ];
  const missed = { startsAt: next.startsAt - 7 * DAY, title, minutes, status: "cancelled" as const };
  const past = sample.cancelledBefore
    ? [{ ...missed, id: sampleId(`meeting before ${id}`), endedAt: missed.startsAt - DAY }]
    : [];
  const plan = { revision: 1, timeZone: TIME_ZONE, startedAtOnce: false, inChat: false, key: "" };
  return [id, { ...plan, autoStart, next, past, invitations }];
}
