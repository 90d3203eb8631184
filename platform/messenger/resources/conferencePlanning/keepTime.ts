import type { Messenger } from "../../messenger.ts";
import { ringForConference, startConference } from "../conferences/conferenceCourse.ts";
import { announceConference } from "../conferences/conferenceNews.ts";
import { runningSession, storedConferences, type StoredConference } from "../conferences/storedConference.ts";
import { followMeetings, START_HOUR_MS, type StoredPlan, storedPlans } from "./storedPlan.ts";

/** Timers stand still while the machine sleeps, and overflow after 24 days. */
const LONGEST_WAIT_MS = 30_000;

/**
 * Begins what begins by itself, and moves plans on when a meeting was held or missed. Gives the function that looks at
 * the clock, to be called whenever a plan has changed.
 */
export function keepTime(messenger: Messenger): () => void {
  const { happenings, closing } = messenger;
  const plans = storedPlans(messenger);
  let timer: NodeJS.Timeout | undefined;

  /** Everybody is called, the organiser too. */
  function begin(conference: StoredConference): void {
    const { creator } = conference;
    const session = startConference(messenger, conference, creator);
    ringForConference(messenger, conference, session, creator);
  }

  function follow(conference: StoredConference, plan: StoredPlan): void {
    const { next } = plan;
    if (next && plan.autoStart && next.startsAt <= Date.now() && isInTime(next) && !runningSession(conference)) {
      begin(conference);
    }
    followMeetings(messenger, conference);
    if (next && plan.next !== next && !runningSession(conference)) announceConference(messenger, conference);
  }

  function watchClock(): void {
    clearTimeout(timer);
    if (closing.aborted) return;
    let wake = Date.now() + LONGEST_WAIT_MS;
    for (const [id, plan] of plans) {
      const conference = storedConferences(messenger).get(id);
      if (!conference || !plan.next) continue;
      follow(conference, plan);
      const { startsAt } = plan.next ?? { startsAt: Infinity };
      if (startsAt > Date.now()) wake = Math.min(wake, startsAt);
    }
    timer = setTimeout(watchClock, wake - Date.now()).unref();
  }

  // Before the conference is announced, so that its record already tells the next meeting.
  happenings.on("conferenceStarted", (conference) => void followMeetings(messenger, conference));
  happenings.on("conferenceEnded", (conference) => void followMeetings(messenger, conference));
  timer = setTimeout(watchClock).unref();
  return watchClock;
}

function isInTime({ startsAt }: { startsAt: number }): boolean {
  return Date.now() < startsAt + START_HOUR_MS;
}
