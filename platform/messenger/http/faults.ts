import { setTimeout as sleep } from "node:timers/promises";
import { jsonReply, Refusal, type Reply } from "./replies.ts";
import { routeMatcher, type RouteMatcher } from "./routePattern.ts";

export interface Fault {
  remove(): void;
}

export interface HeldAnswers extends Fault {
  /** The next answer that is ready and waiting, in the order of the requests. */
  next(): Promise<{ release(): void }>;
}

interface Limit {
  /** How many requests it strikes; without it, all until it is removed. */
  times?: number;
}

interface RefusalOptions extends Limit {
  status?: number;
  code?: string;
  message?: string;
  retryAfterSeconds?: number;
}

/** Routes are written as `"POST /v1/conversations/:id/messages"`; `"*"` is every request. */
export interface FaultControls {
  /** The work is done at once; only the answer is late. */
  delay(route: string, milliseconds: number, options?: Limit): Fault;
  refuse(route: string, options?: RefusalOptions): Fault;
  /** A network failure, before the server has seen the request or after it has done the work. */
  drop(route: string, options?: Limit & { lose?: "request" | "answer" }): Fault;
  /** Keeps finished answers back, to be released in any order. Removing it releases the rest. */
  hold(route: string, options?: Limit): HeldAnswers;
  /** Answers with this at once and does no work, for measurements that are not about the server. */
  prepare(route: string, answer: unknown): Fault;
  clear(): void;
}

export interface FaultEffect {
  refusal?: Refusal;
  prepared?: Reply;
  lose?: "request" | "answer";
  beforeAnswer?(): Promise<unknown>;
}

export interface Faults extends FaultControls {
  /** What strikes this request; it counts against each fault's `times`. */
  strike(method: string, path: string): FaultEffect[];
}

interface Rule extends Fault {
  match: RouteMatcher;
  left: number;
  effect: FaultEffect;
}

export function createFaults(): Faults {
  const rules = new Set<Rule>();

  function add(route: string, { times = Infinity }: Limit, effect: FaultEffect, onRemove?: () => void): Fault {
    const remove = () => {
      rules.delete(rule);
      onRemove?.();
    };
    const rule: Rule = { match: routeMatcher(route), left: times, effect, remove };
    rules.add(rule);
    return { remove };
  }

  return {
    delay: (route, milliseconds, options = {}) =>
      add(route, options, { beforeAnswer: () => sleep(milliseconds, undefined, { ref: false }) }),
    refuse(route, options = {}) {
      const { status = 503, code = "unavailable", message = "Сервер временно недоступен." } = options;
      const refusal = new Refusal(status, code, message, { retry_after_seconds: options.retryAfterSeconds });
      return add(route, options, { refusal });
    },
    drop: (route, options = {}) => add(route, options, { lose: options.lose ?? "request" }),
    hold(route, options = {}) {
      const { wait, next, releaseAll } = createWaitingRoom();
      return { ...add(route, options, { beforeAnswer: wait }, releaseAll), next };
    },
    prepare: (route, answer) => add(route, {}, { prepared: jsonReply(answer) }),
    clear() {
      for (const rule of rules) rule.remove();
    },
    strike(method, path) {
      const due = [...rules].filter((rule) => rule.left > 0 && rule.match(method, path));
      for (const rule of due) rule.left -= 1;
      return due.map((rule) => rule.effect);
    },
  };
}

function createWaitingRoom() {
  const seats: PromiseWithResolvers<{ release(): void }>[] = [];
  const seat = (index: number) => (seats[index] ??= Promise.withResolvers());
  const opened = Promise.withResolvers<void>();
  let arrived = 0;
  let asked = 0;
  return {
    wait: () => Promise.race([opened.promise, new Promise<void>((release) => seat(arrived++).resolve({ release }))]),
    next: () => seat(asked++).promise,
    releaseAll: () => opened.resolve(),
  };
}
