import { defineResource, type AppRuntime, type Feature } from "../runtime/runtime.ts";
import type { RealtimeEventHandler } from "./contributions.ts";

interface Waking {
  /** Events that wake it. They wait for its code, and it hears them in order. */
  readonly wakesOn?: readonly string[];
  /** Asked after every change, like the inputs of an effect. */
  when?(app: AppRuntime): boolean;
  load(): Promise<Pick<Feature, "effects" | "events" | "catchUp" | "hears">>;
}

/**
 * The effects and listeners of a subject that most starts never need. A load that fails is tried again by the next
 * waking event, or when `when` turns true again.
 */
export function onDemand(id: string, { wakesOn = [], when, load }: Waking): Feature {
  const code = defineResource(id, "device", () => ({ state: "asleep" as "asleep" | "loading" | "awake" }));
  const waiting = defineResource(id, "account", () => [] as Parameters<RealtimeEventHandler>[]);

  async function wake(app: AppRuntime) {
    const held = app.resource(code);
    if (held.state !== "asleep") return;
    held.state = "loading";
    const feature = await load().catch((error: unknown) => console.warn(`[${id}] not loaded`, error));
    held.state = feature ? "awake" : "asleep";
    if (!feature) return;
    app.add(feature);
    app.quietly(() => {
      for (const heard of app.resource(waiting).splice(0)) feature.events?.[heard[1].type]?.(...heard);
    });
  }

  const keep: RealtimeEventHandler = (app, event, session) => {
    if (app.resource(code).state === "awake") return;
    app.resource(waiting).push([app, event, session]);
    void wake(app);
  };
  return {
    events: Object.fromEntries(wakesOn.map((type) => [type, keep])),
    effects: when && [{ id, inputs: (app) => [when(app)], run: (app) => void (when(app) && wake(app)) }],
  };
}
