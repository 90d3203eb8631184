import type { SpaceFolder } from "../../records/folder.ts";
import type { ServiceBridge } from "../../records/serviceBridge.ts";
import type { SpaceFacts } from "../../spaces/page/useSpaceFacts.ts";
import type { Queue } from "./queueRules.ts";

/** What every section of the contact centre is told. */
export interface Centre {
  readonly facts: SpaceFacts;
  readonly folders: readonly SpaceFolder[];
  readonly queues: readonly Queue[];
  /** Null while they are not known. */
  readonly bridges: readonly ServiceBridge[] | null;
  /** After every change of a folder or a queue. */
  reload(): Promise<void>;
}
