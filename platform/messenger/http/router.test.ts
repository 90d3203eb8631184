/*
 * Checks that the router's choice between overlapping patterns does not depend on registration
 * order.
 */
import { expect, test } from "vitest";
import { createRouter } from "./router.ts";

test("a literal segment beats a parameter, whichever was registered first", () => {
  const patterns = ["GET /v1/calls/:id", "GET /v1/calls/config"];
  for (const order of [patterns, patterns.toReversed()]) {
    const router = createRouter();
    for (const pattern of order) router.route(pattern, () => pattern);
    // Both patterns match this path; rank "1111" beats "1110" of `:id`.
    expect(router.findRoute("GET", "/v1/calls/config")?.params).toEqual({});
    expect(router.findRoute("GET", "/v1/calls/7")?.params).toEqual({ id: "7" });
  }
});
