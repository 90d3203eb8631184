import { asList, asRecord, asText, isFiniteNumber, isRecord } from "../../../shared/untrusted.ts";
import type {
  MeetingRecap,
  RecapItem,
  RecapProfile,
  RecapTopic,
  RecapTopicRange,
  RecapTurn,
} from "../../records/recap.ts";

/** Null for what is no recap, or one of a later kind. Parts that cannot be shown are left out. */
export function readRecap(reply: unknown): MeetingRecap | null {
  if (!isRecord(reply) || reply.version !== 1 || typeof reply.revision !== "string") return null;
  const { recap } = reply;
  if (!isRecord(recap) || !Array.isArray(reply.turns)) return null;
  if (!Array.isArray(reply.participants) || !Array.isArray(recap.topics)) return null;
  return {
    ...(reply as unknown as MeetingRecap),
    title: asText(reply.title),
    date: asText(reply.date),
    media_url: asText(reply.media_url),
    turns: reply.turns.flatMap(readTurn),
    // Both keep their length, since a profile belongs to the name at its position.
    participants: reply.participants.map(asText),
    participant_profiles: asList(reply.participant_profiles).map(asRecord) as unknown as RecapProfile[],
    notices: asList(reply.notices).filter((text) => typeof text === "string"),
    recap: { ...recap, overview: asText(recap.overview), topics: recap.topics.flatMap(readTopic) },
  };
}

function readTurn(turn: unknown): RecapTurn[] {
  if (!isRecord(turn) || typeof turn.id !== "string") return [];
  const { id, start_seconds } = turn;
  const start = isFiniteNumber(start_seconds) ? { start_seconds } : undefined;
  return [{ id, speaker: asText(turn.speaker), text: asText(turn.text), ...start }];
}

function readTopic(topic: unknown): RecapTopic[] {
  if (!isRecord(topic) || typeof topic.id !== "string") return [];
  return [
    {
      id: topic.id,
      title: asText(topic.title),
      items: asList(topic.items).flatMap(readItem),
      ranges: asList(topic.ranges).filter(isRecord) as unknown as RecapTopicRange[],
    },
  ];
}

function readItem(item: unknown): RecapItem[] {
  if (!isRecord(item) || typeof item.id !== "string") return [];
  const turn_ids = asList(item.turn_ids).filter((id) => typeof id === "string");
  return [{ ...(item as unknown as RecapItem), text: asText(item.text), turn_ids }];
}
