import { defineResource, type AppRuntime, type Feature } from "../runtime/runtime.ts";
import type { RealtimeEventHandler } from "./contributions.ts";

interface Waking {
  /** Events that wake it. They wait for its code, and it hears them in order. */
  readonly wakesOn?: readonly string[];
  /** Asked after every change, like the inputs of an effect. */
  when?(app: AppRuntime): boolean;
  /**
   * The feature hears nothing of what was announced while it slept, nor of a sign-out: what an earlier visit has
   * stored needs a `forgetUser` that is there from the start.
   */
  load(): Promise<Pick<Feature, "effects" | "events" | "catchUp" | "hears" | "explainLoss">>;
}

export interface FeatureOnDemand extends Feature {
  /** For a handler that needs it. Tells whether it has joined, and its effects have run. */
  wake(app: AppRuntime): Promise<boolean>;
}

/**
 * The effects and listeners of a subject that most starts never need. A load that fails keeps the waiting events, and
 * is tried again by whatever wakes it next, and when the link to the server is back.
 */
export function onDemand(id: string, { wakesOn = [], when, load }: Waking): FeatureOnDemand {
  const code = defineResource(id, "device", () => ({ joining: null as Promise<boolean> | null, awake: false }));
  const waiting = defineResource(id, "account", () => [] as Parameters<RealtimeEventHandler>[]);

  const wake = (app: AppRuntime) => (app.resource(code).joining ??= join(app));

  async function join(app: AppRuntime) {
    const held = app.resource(code);
    const feature = await load().catch((error: unknown) => console.warn(`[${id}] not loaded`, error));
    if (!feature) {
      held.joining = null;
      return false;
    }
    held.awake = true;
    app.add(feature);
    // Its listeners may rely on what its effects set up, as those of any other feature do.
    app.hurryEffects();
    for (const heard of app.resource(waiting).splice(0)) {
      try {
        app.quietly(() => feature.events?.[heard[1].type]?.(...heard));
      } catch (error) {
        console.error(`[${id}] a listener of ${heard[1].type} failed`, error);
      }
    }
    return true;
  }

  const keep: RealtimeEventHandler = (app, event, session) => {
    if (app.resource(code).awake) return;
    app.resource(waiting).push([app, event, session]);
    void wake(app);
  };
  return {
    wake,
    events: Object.fromEntries(wakesOn.map((type) => [type, keep])),
    effects: when && [{ id, inputs: (app) => [when(app)], run: (app) => void (when(app) && wake(app)) }],
    catchUp: async (app) => (app.resource(waiting).length > 0 || when?.(app)) && wake(app),
  };
}
