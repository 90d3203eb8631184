import type { DiscussionEntry } from "./openDiscussionState.ts";

// A discussion is a step in the browser's history, so that Back leaves it and Forward returns to it.

interface DiscussionSteps {
  velmoDiscussion?: DiscussionEntry;
  /** On the step before: where Back from the discussion leads. */
  velmoChannelReturn?: DiscussionEntry;
}

export function currentStep(): DiscussionSteps {
  return history.state ?? {};
}

export function pushDiscussionStep(entry: DiscussionEntry): void {
  const { velmoDiscussion: _left, velmoChannelReturn: _earlier, ...others } = currentStep();
  history.replaceState({ ...others, velmoChannelReturn: entry }, "");
  history.pushState({ ...others, velmoDiscussion: entry }, "");
}

export function clearDiscussionStep(): void {
  const { velmoDiscussion: _left, velmoChannelReturn: _earlier, ...others } = currentStep();
  history.replaceState(others, "");
}

export function isOnStepOf({ discussionId }: DiscussionEntry): boolean {
  return currentStep().velmoDiscussion?.discussionId === discussionId;
}
