/*
 * Small steps that the agent routes share: finding the space, checking a title and a list of ids,
 * and telling a space that its agents have changed. Bad input ends in a Refusal with status 400,
 * so callers can use what they get back without checking it again.
 */
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { callerSpace, tellSpace } from "../spaces/spaceRules.ts";

const MAX_TITLE_LENGTH = 120;

/** The caller's space; unless it is given, the one that the query names. */
export function askedSpace(
  { organisation }: Messenger,
  request: SignedRequest,
  id = request.query.get("space_id") ?? "",
): StoredSpace {
  return callerSpace(organisation, request, id);
}

/**
 * Spaces at the ends do not count towards the length: 120 characters pass, 121 or none are
 * refused.
 */
export function titleOf(body: RequestBody, name: string): string {
  const title = body.text(name).trim();
  if (title && title.length <= MAX_TITLE_LENGTH) return title;
  throw new Refusal(400, "invalid_title", `Введите название не длиннее ${MAX_TITLE_LENGTH} символов.`);
}

/**
 * Drops duplicates and keeps the order of first mention. An empty list passes; a single unknown id
 * refuses the whole list.
 */
export function knownIds(body: RequestBody, name: string, known: readonly { id: string }[]): string[] {
  const ids = [...new Set(body.texts(name))];
  if (ids.every((id) => known.some((entry) => entry.id === id))) return ids;
  throw new Refusal(400, "unknown_capability", "Выбранного навыка или инструмента больше нет. Обновите страницу.");
}

export function announceAgents(messenger: Messenger, space: StoredSpace): void {
  tellSpace(messenger, space, "space.agent.updated");
}
