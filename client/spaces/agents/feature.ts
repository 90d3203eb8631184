import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { closeSpacePages as onClose, shownSpaceId } from "../spaceState.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    /** Without `userId`, for a new agent. "previous" closes the pane in place of going to the space's page. */
    "space-ai-agent-editor": { readonly spaceId: string; readonly userId?: string; readonly returnTo?: "previous" };
    "space-skill-editor": { readonly spaceId: string; readonly skillId?: string };
  }
}

/** Other spaces need nothing: their pages read the agents as they open. */
async function rereadShownAgents(app: AppRuntime): Promise<void> {
  const spaceId = shownSpaceId(app);
  if (spaceId) await (await import("./agentLoading.ts")).loadSpaceAgentsSection(app, spaceId);
}

export const agentsFeature: Feature = {
  detailsPages: {
    "space-ai-agent-editor": {
      Page: lazyPage(async () => (await import("./editor/VirtualUserEditor.tsx")).VirtualUserEditor),
      onClose,
    },
    "space-skill-editor": {
      Page: lazyPage(async () => (await import("../skills/AgentSkillEditor.tsx")).AgentSkillEditor),
      onClose,
    },
  },
  events: {
    "space.agent.updated"(app, { payload }) {
      if (payload?.space_id !== shownSpaceId(app)) return;
      rereadShownAgents(app).catch((error: unknown) => console.warn("[agents] a change was not read", error));
    },
  },
  catchUp: async (app, keys) => keys.has("all") && rereadShownAgents(app),
};
