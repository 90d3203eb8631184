import { hasErrorStatus } from "./ApiRequestError.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";

export interface Listed {
  readonly id: string;
  readonly title: string;
}

/** A request that got neither a yes nor a no, with what was on screen before it. */
export interface Unanswered {
  readonly title: string;
  readonly before: readonly Listed[];
}

export interface Creation<Made, Found extends Listed = Listed> extends Unanswered {
  create(): Promise<Made>;
  /** Asks the server for everything that such a request could have made. */
  list(): Promise<readonly Found[]>;
  /** Takes the place of `create` when it turns out to be made already. */
  adopt(found: Found): Promise<Made>;
}

const unansweredRequests = defineResource("unansweredRequests", "account", () => new Map<string, Unanswered[]>());

/** Of one form, by its name: its text may be sent again after its page has been left. */
export function unansweredOf(app: AppRuntime, form: string): Unanswered[] {
  const byForm = app.resource(unansweredRequests);
  const held = byForm.get(form) ?? [];
  byForm.set(form, held);
  return held;
}

/**
 * For what the server makes without a request id, so that it cannot tell a repeated request from a new one: whatever
 * lost its answer is looked for first. The caller keeps `unanswered` from one attempt to the next.
 */
export async function createOnce<Made, Found extends Listed>(
  unanswered: Unanswered[],
  creation: Creation<Made, Found>,
): Promise<Made> {
  const isAmong = (listed: readonly Listed[], { id }: Listed) => listed.some((one) => one.id === id);
  // One that is on screen by now is known to be made, so another title is for another one.
  const findMade = async () =>
    (await creation.list())
      .filter((one) => one.title === creation.title || !isAmong(creation.before, one))
      .find((one) => unanswered.some(({ title, before }) => one.title === title && !isAmong(before, one)));

  async function create(): Promise<Made> {
    try {
      return await creation.create();
    } catch (error) {
      if (hasErrorStatus(error, 400, 401, 403, 404, 409, 422)) throw error;
      unanswered.push({ title: creation.title, before: creation.before });
      const found = await findMade().catch(() => undefined);
      if (!found) throw error;
      return creation.adopt(found);
    }
  }

  const earlier = unanswered.length > 0 && (await findMade());
  const made = await (earlier ? creation.adopt(earlier) : create());
  unanswered.length = 0;
  return made;
}
