import { useSlice } from "../../runtime/context.ts";
import { useLazySectionLoad } from "../page/useLazySectionLoad.ts";
import { loadSpaceAgentsSection } from "./agentLoading.ts";
import { spaceAgents } from "./agentState.ts";

/** Reads the space's agents as the view appears. What is already held shows meanwhile. */
export function useSpaceAgents(spaceId: string, failureText = "Не удалось загрузить настройки AI-агентов") {
  const agents = useSlice(spaceAgents, ({ bySpace }) => bySpace.get(spaceId));
  return {
    agents,
    ...useLazySectionLoad(loadSpaceAgentsSection, spaceId, failureText),
  };
}
