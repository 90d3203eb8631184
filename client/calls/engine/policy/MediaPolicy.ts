import type { PolicyFields } from "../room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import { Reaction } from "../room/Reaction.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { mediaPolicyNotice } from "./mediaPolicyRules.ts";
import { mediaPolicyOf, setCameraDemand, subscribeMediaPolicy } from "./roomPolicy.ts";

/** Tells the policy which cameras the view wants, and the engine when the policy has changed its mind. */
export class MediaPolicy implements EnginePart {
  readonly #host: EngineHost;
  readonly #applySubscriptions: () => void;
  readonly #demandWatch = new Reaction();

  constructor(host: EngineHost, applySubscriptions: () => void) {
    this.#host = host;
    this.#applySubscriptions = applySubscriptions;
  }

  fields(): PolicyFields {
    const { room } = this.#host;
    return { qualityNotice: room ? mediaPolicyNotice(mediaPolicyOf(room)) : "" };
  }

  sync(): void {
    const { room, facts } = this.#host;
    this.#demandWatch.to([room, facts.cameraDemand], () => room && setCameraDemand(room, facts.cameraDemand));
  }

  roomCreated({ room, signal }: RoomRun): void {
    const unsubscribe = subscribeMediaPolicy(room, () => {
      this.#applySubscriptions();
      this.#host.changed();
    });
    signal.addEventListener("abort", unsubscribe);
  }
}
