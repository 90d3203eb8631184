import { apiSuggestVirtualUser } from "../../../core/endpoints/agents.ts";
import { suggestAgentPromptDefaults, type AgentSuggestion } from "../agentTemplates.ts";

export const AGENT_SUGGESTION_TIMEOUT_MS = 15_000;

/** The server's proposal, or the local one when that fails or is late. */
export async function suggestAgentContent(token: string, spaceId: string, title: string): Promise<AgentSuggestion> {
  try {
    const sent = await withSuggestionTimeout(apiSuggestVirtualUser(token, spaceId, { displayTitle: title }));
    return { prompt: sent.prompt ?? "", greetingMessage: sent.greeting_message ?? "" };
  } catch (error) {
    console.warn("[agents] the server proposed nothing, so the template is used", error);
    return suggestAgentPromptDefaults(title);
  }
}

function withSuggestionTimeout<Answer>(pending: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const limit = setTimeout(() => reject(new Error("virtual user suggestion timed out")), AGENT_SUGGESTION_TIMEOUT_MS);
    void pending.then(resolve, reject).finally(() => clearTimeout(limit));
  });
}
