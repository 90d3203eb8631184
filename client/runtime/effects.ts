export interface EffectOf<App> {
  readonly id: string;
  /** Asked after every change of any slice: read fields, compute nothing that grows with the data. */
  inputs(app: App): readonly unknown[];
  /** Returns its clean-up. */
  run(app: App): void | (() => void);
}

export interface EffectRunner {
  schedulePass(): void;
  /** Runs the pass that is due without waiting for its task. */
  hurry(): void;
  isRunning(): boolean;
  start(): void;
  stop(): void;
}

/** A pass is a task of its own, so views have rendered by then. All clean-ups come first, then all runs, in list order. */
export function createEffectRunner<App>(app: App, effects: readonly EffectOf<App>[]): EffectRunner {
  const live = new Map<EffectOf<App>, { inputs: readonly unknown[]; cleanUp: void | (() => void) }>();
  let tasks: MessageChannel | null = null;
  let passDue = false;

  function end(effect: EffectOf<App>) {
    const cleanUp = live.get(effect)?.cleanUp;
    live.delete(effect);
    if (cleanUp) isolated(effect.id, cleanUp);
  }

  function pass() {
    passDue = false;
    const due = effects.filter((effect) => !sameInputs(live.get(effect)?.inputs, effect.inputs(app)));
    due.forEach(end);
    for (const effect of due) {
      if (!tasks) return;
      // Asked again: an earlier effect of this pass may have changed them, and `run` reads the new values.
      const inputs = effect.inputs(app);
      live.set(effect, { inputs, cleanUp: isolated(effect.id, () => effect.run(app)) });
    }
  }

  function schedulePass() {
    if (passDue || !tasks) return;
    passDue = true;
    tasks.port2.postMessage(null);
  }

  return {
    schedulePass,
    hurry() {
      if (passDue) pass();
    },
    isRunning: () => tasks !== null,
    start() {
      if (tasks) return;
      tasks = new MessageChannel();
      tasks.port1.onmessage = pass;
      schedulePass();
    },
    stop() {
      tasks?.port1.close();
      tasks = null;
      passDue = false;
      effects.forEach(end);
    },
  };
}

/** One failing effect must not keep the others from running. */
function isolated<T>(id: string, run: () => T): T | undefined {
  try {
    return run();
  } catch (error) {
    console.error(`[effects] ${id} failed`, error);
    return undefined;
  }
}

function sameInputs(held: readonly unknown[] | undefined, now: readonly unknown[]): boolean {
  return held?.length === now.length && now.every((value, index) => Object.is(value, held[index]));
}
