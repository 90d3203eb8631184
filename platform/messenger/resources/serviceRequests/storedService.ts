import type { ClientServiceRequest } from "../../../../client/records/clientService.ts";
import type { Conversation, Organisation, StoredSpace } from "../../organisation.ts";
import { queuesOf, type QueueFolder } from "../clientService/storedQueue.ts";
import { isSpaceManager } from "../spaces/spaceRules.ts";
import { seesFolder } from "../spaceFolders/storedFolders.ts";

/** What the chat of a client with a space has besides its messages. */
export interface StoredService {
  spaceId: string;
  /** The queue in which it stands now. */
  queueId: string;
  /** The public line by which the client came, under whose name they know the chat. */
  lineId: string;
  lineTitle: string;
  clientId: string;
  /** The outside channel that the client writes from. */
  provider?: string;
  status: "open" | "resolved";
  responsibleId?: string;
  /** Newest first, resolved ones included. */
  requests: StoredRequest[];
  /** When the client wrote what nobody has answered yet. */
  waitingSince?: number;
}

export interface StoredRequest {
  id: string;
  title: string;
  priority: NonNullable<ClientServiceRequest["priority"]>;
  category: string;
  createdAt: number;
  /** When an operator first wrote after it was made. */
  answeredAt?: number;
  resolvedAt?: number;
  resolvedById?: string;
  externalCase?: { provider: string; id: string; key: string; url: string };
}

export interface ServiceChat extends Conversation {
  service: StoredService;
}

export type SlaState = "none" | "ok" | "at_risk" | "breached";

/** Of the time that is allowed, the part after which a request is in danger. */
const RISKY_PART = 0.75;
const MINUTE = 60_000;

export function isServiceChat(conversation: Conversation): conversation is ServiceChat {
  return conversation.service !== undefined;
}

export function serviceChatsOf({ conversations }: Organisation, spaceId: string): ServiceChat[] {
  return [...conversations.values().filter(isServiceChat)].filter(({ service }) => service.spaceId === spaceId);
}

export function activeRequests({ requests }: StoredService): StoredRequest[] {
  return requests.filter(({ resolvedAt }) => resolvedAt === undefined);
}

/** Absent once the queue has been closed or deleted. */
export function queueOf(space: StoredSpace | undefined, { queueId }: StoredService): QueueFolder | undefined {
  return space && queuesOf(space).find(({ id }) => id === queueId);
}

/** The worst of the chat's active requests: each has to be answered in time, and then resolved in time. */
export function worstSlaState(service: StoredService, queue: QueueFolder | undefined, now = Date.now()): SlaState {
  const active = activeRequests(service);
  if (!queue || active.length === 0) return "none";
  const { sla_first_response_minutes: answerIn, sla_resolution_minutes: resolveIn } = queue.queue;
  const spent = active.flatMap(({ createdAt, answeredAt }) => [
    (now - createdAt) / MINUTE / resolveIn,
    answeredAt === undefined ? (now - createdAt) / MINUTE / answerIn : 0,
  ]);
  const worst = Math.max(...spent);
  if (worst > 1) return "breached";
  return worst > RISKY_PART ? "at_risk" : "ok";
}

/** Whether a member of the space works on this chat. One without a queue is left to those who run the space. */
export function isOperator(space: StoredSpace, service: StoredService, userId: string): boolean {
  const queue = queueOf(space, service);
  if (!space.roles.has(userId)) return false;
  if (!queue) return isSpaceManager(space, userId);
  const isTaken = service.responsibleId !== undefined && service.responsibleId !== userId;
  if (isTaken && !queue.queue.show_assigned_to_others && !isSpaceManager(space, userId)) return false;
  return seesFolder(queue, userId);
}
