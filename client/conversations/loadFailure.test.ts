import { expect, test } from "vitest";
import { ApiRequestError } from "../core/requests/ApiRequestError.ts";
import { isWithinRetryAfter, toFailureRecord } from "./loadFailure.ts";

const refusal = (status: number, retryAfterSeconds?: number) =>
  new ApiRequestError(status, "", "", { retryAfterSeconds });

test.each<[string, Error, waitsAfter: boolean[]]>([
  ["no network", new TypeError("Failed to fetch"), [true, false, false]],
  ["a short pause asked for", refusal(429, 5), [true, false, false]],
  ["a long pause asked for", refusal(429, 60), [true, true, false]],
  ["not allowed", refusal(403), [true, true, true]],
])("%s: whether a refresh still waits after 29, 31 and 61 seconds", (_, error, waits) => {
  expect([29, 31, 61].map((seconds) => isWithinRetryAfter(toFailureRecord(error, 0), seconds * 1000))).toEqual(waits);
});
