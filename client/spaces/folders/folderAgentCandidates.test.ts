import { expect, test } from "vitest";
import { chat } from "../../conversations/testing/sampleRecords.ts";
import type { VirtualUser } from "../../records/agent.ts";
import { folderAgentCandidates } from "./folderAgentCandidates.ts";

const agent = (user_id: string, own: Partial<VirtualUser["virtual_user"]> = {}): VirtualUser => ({
  virtual_user: { user_id, space_id: "s", visibility_mode: "space_public", lifecycle_status: "active", ...own },
});

test("the picker offers working agents that the folder lacks, in Russian order", () => {
  const agents = [
    agent("Юрист"),
    agent("ёжик"),
    agent("Аналитик"),
    agent("Уже здесь"),
    agent("Сломан", { lifecycle_status: "setup_failed" }),
    { ...agent("Выключен"), enabled: false },
  ];
  const held = [chat({ space_link_kind: "target_user", peer_user_id: "Уже здесь" })];
  const labels = (query: string) => folderAgentCandidates(agents, held, query).map(({ label }) => label);
  expect(labels("")).toEqual(["Аналитик", "ёжик", "Юрист"]);
  expect(labels(" юр ")).toEqual(["Юрист"]);
});
