import { ApiRequestError } from "./ApiRequestError.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";

export interface Listed {
  readonly id: string;
  readonly title: string;
}

/** A request that got neither a yes nor a no, with what was on screen before it. */
interface Unanswered {
  readonly title: string;
  readonly before: readonly Listed[];
}

interface Creation<Made, Found extends Listed = Listed> extends Unanswered {
  create(): Promise<Made>;
  /** Asks the server for everything of the user's own that such a request could have made. */
  list(): Promise<readonly Found[]>;
  /** Takes the place of `create` when it turns out to be made already. */
  adopt(found: Found): Promise<Made>;
}

const unansweredRequests = defineResource("unansweredRequests", "account", () => new Map<string, Unanswered[]>());

/**
 * For a new group or space: the server makes them without a request id, so that it cannot tell a repeated request from
 * a new one. Whatever lost its answer is looked for first. The `wish` says all that was asked for.
 */
export async function createOnce<Made, Found extends Listed>(
  app: AppRuntime,
  wish: string,
  creation: Creation<Made, Found>,
): Promise<Made> {
  const byWish = app.resource(unansweredRequests);
  const unanswered = byWish.get(wish) ?? [];
  byWish.set(wish, unanswered);
  const findMade = async () =>
    (await creation.list()).find((one) =>
      unanswered.some(({ title, before }) => one.title === title && !before.some(({ id }) => id === one.id)),
    );

  async function create(): Promise<Made> {
    try {
      return await creation.create();
    } catch (error) {
      if (isAnswer(error)) throw error;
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

function isAnswer(error: unknown): boolean {
  return error instanceof ApiRequestError && error.status < 500 && error.status !== 408;
}
