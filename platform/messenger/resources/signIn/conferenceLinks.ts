import { personRecord, userById } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { PEOPLE, SAMPLE_CONFERENCE_LINK, sampleId } from "../../sample/facts.ts";
import { timeText } from "../../timeText.ts";

const HOUR_MS = 3_600_000;

/** What a guest may know of a meeting before signing in. The sample meeting always starts at the next full hour. */
export function conferenceLinks(messenger: Messenger): void {
  const { organisation } = messenger;
  messenger.publicRoute("GET /v1/conference-links/:token", ({ param }) => {
    if (param("token") !== SAMPLE_CONFERENCE_LINK) throw new Refusal(404, "not_found", "Конференция не найдена.");
    return {
      conference: {
        id: sampleId("conference launch review"),
        title: "Карта Север: смотр перед запуском",
        description: "Покажем оформление карты в приложении и ответим на вопросы партнёров.",
        status: "planned",
        planned_start_at: timeText(Math.ceil(Date.now() / HOUR_MS) * HOUR_MS),
        planned_duration_minutes: 45,
        creator: personRecord(userById(organisation, PEOPLE.pavel.id)),
        space_title: organisation.title,
        join_policy: "approval_required",
        password_required: false,
        join_link_token: SAMPLE_CONFERENCE_LINK,
      },
    };
  });
}
