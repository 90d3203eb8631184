import { afterEach, expect, test, vi } from "vitest";
import { apiSuggestVirtualUser } from "../../../core/endpoints/agents.ts";
import type { VirtualUser } from "../../../records/agent.ts";
import { suggestSkillDefaults } from "../../skills/skillTemplates.ts";
import type { Capabilities } from "../agentState.ts";
import {
  gatesOf,
  isValidBotName,
  loadVirtualUserIntoForm,
  offeredControllers,
  virtualUserInput,
  type AgentForm,
} from "./agentForm.ts";
import { bitrixAuthHandlerHint, emptyToolAttachmentForm, type ToolAttachmentForm } from "./integrations.ts";
import { AGENT_SUGGESTION_TIMEOUT_MS, suggestAgentContent } from "./suggestAgentContent.ts";

vi.mock("../../../core/endpoints/agents.ts");
afterEach(() => void vi.useRealTimers());

const capabilities: Capabilities = {
  skills: [{ id: "tasks", key: "tasks", title: "Задачи", required_tool_ids: ["tracker"] }],
  tools: [
    { id: "tracker", key: "youtrack", title: "" },
    { id: "base", key: "wiki", title: "", execution_type: "server_velmo_knowledge_base" },
  ],
  mcp_servers: [{ id: "rates", key: "rates", title: "", server_url: "https://rates.example" }],
};

const agent: VirtualUser = {
  virtual_user: { user_id: "a", space_id: "s", visibility_mode: "space_public", lifecycle_status: "setup_failed" },
  skill_ids: ["tasks"],
  tool_ids: ["tracker", "base"],
  mcp_server_ids: ["rates", "gone"],
  discoverable_by_user_ids: ["anna"],
  human_in_loop_message: "",
  tool_attachments: [{ tool_id: "tracker", credential: { credential_id: "kept" } }],
};

function saved(edits: Partial<AgentForm>, controllers = offeredControllers([])) {
  const form = { ...loadVirtualUserIntoForm(agent, capabilities), ...edits };
  return virtualUserInput(form, capabilities, gatesOf(controllers, form.controllerKey));
}

test("an untouched agent keeps its secret and its status, and lists a skill's tool only by key", () => {
  expect(saved({})).toMatchObject({
    toolIds: ["base"],
    tools: ["wiki", "youtrack"],
    mcpServerIds: ["rates"],
    mcpServers: ["https://rates.example"],
    toolAttachments: [{ tool_id: "tracker", credential: { credential_id: "kept", secret_values: undefined } }],
    discoverableByUserIds: [],
    humanInLoopMessage: "",
    lifecycleStatus: undefined,
  });
  expect(saved({ skillIds: [] })).toMatchObject({ tools: ["wiki"], toolAttachments: [] });
  const withGone = saved({ skillIds: ["tasks", "deleted"], toolIds: ["deleted"], mcpServerIds: ["deleted"] });
  expect(withGone).toMatchObject({ skillIds: ["tasks"], toolIds: [], mcpServerIds: [] });
});

test("what the controller cannot do is saved off; for an unlisted one the first decides", () => {
  const controllers = [{ key: "narrow", title: "", status: "active", capabilities: { skills: true } }];
  expect(saved({ humanInLoopEnabled: true, researchMode: "always" }, controllers)).toMatchObject({
    skillIds: ["tasks"],
    toolIds: [],
    tools: [],
    toolAttachments: [],
    mcpServers: [],
    humanInLoopEnabled: false,
    showThinking: false,
    researchMode: "never",
  });
});

test.each<[string, Partial<ToolAttachmentForm>, object | undefined]>([
  ["tracker", { token: " " }, undefined],
  ["base", { tags: " ,\n" }, undefined],
  ["base", { catalogIds: "a,, b\n\nc" }, { config: { catalog_symbol_code: ["a", "b", "c"] } }],
  [
    "tracker",
    { baseUrl: " https://t.example// ", token: " new " },
    {
      config: { base_url: "https://t.example" },
      credential: expect.objectContaining({ label: "https://t.example", secret_values: { token: "new" } }),
    },
  ],
])("the settings of %s: %j", (id, typed, sent) => {
  const { toolAttachments } = saved({ toolForms: { [id]: { ...emptyToolAttachmentForm, ...typed } } });
  expect(toolAttachments).toEqual(sent ? [{ tool_id: id, ...sent }] : []);
});

test("bot names", () => {
  const names = ["a1bot", "abot", "Ab_Cd_BOT", "desk_bot ", "1deskbot", `${"a".repeat(30)}bot`];
  expect(names.filter(isValidBotName)).toEqual(["a1bot", "Ab_Cd_BOT"]);
});

test.each([
  [{}, "https://app.example/v1/bitrix-auth/callback"],
  [{ bitrix_oauth_redirect_uri: "/all", bitrix_oauth_redirect_uris: { mine: "/own" } }, "обработчика /own "],
  [{ bitrix_oauth_redirect_uri: "/all", bitrix_oauth_redirect_uris: { mine: " " } }, "не настроен"],
])("the handler of the CRM sign-in: %j", (redirects, text) => {
  expect(bitrixAuthHandlerHint("https://app.example/", redirects, "mine")).toContain(text);
});

test("a proposal that is late gives way to the template, where a critic wins; among skills an analyst does", async () => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.mocked(apiSuggestVirtualUser).mockReturnValue(new Promise(() => {}));
  const proposal = suggestAgentContent("token", "s", "Аналитик-КРИТИК");
  await vi.advanceTimersByTimeAsync(AGENT_SUGGESTION_TIMEOUT_MS);
  expect((await proposal).greetingMessage).toContain("Я Аналитик-КРИТИК. Могу помочь критически");
  expect(suggestSkillDefaults("Аналитик-критик").promptMarkdown).toContain("как аналитик");
});
