import { apiCancelResearchRun, apiResumeResearchRun } from "../../core/endpoints/assistant.ts";
import { Button } from "../../look/controls/Button.tsx";
import { RefreshGlyph, StopGlyph } from "../../look/icons/glyphs.ts";
import type { MessagePart } from "../../records/message.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { latestResearchRun } from "./assistantRules.ts";

const RESUMABLE = ["partial", "failed", "paused"];

const ACTIONS = {
  cancel: {
    label: "Отменить исследование",
    icon: StopGlyph,
    request: apiCancelResearchRun,
    failure: "Не удалось отменить исследование",
  },
  resume: {
    label: "Повторить из сохранённого запуска",
    icon: RefreshGlyph,
    request: apiResumeResearchRun,
    failure: "Не удалось продолжить исследование",
  },
};

const research = defineSlice("research", "account", () => ({ busyRunIds: [] as readonly string[] }));

export function ResearchActions({ parts, pending }: { parts: readonly MessagePart[]; pending: boolean }) {
  const app = useApp();
  const { runId, status } = latestResearchRun(parts);
  const isBusy = useSlice(research, ({ busyRunIds }) => busyRunIds.includes(runId));
  if (!runId || !(pending || RESUMABLE.includes(status))) return null;
  const action = pending ? "cancel" : "resume";
  const { label, icon } = ACTIONS[action];
  return (
    <div className="messageResearchActions" data-selection-ignore>
      <Button size="small" icon={icon} busy={isBusy} onClick={() => void runResearchAction(app, runId, action)}>
        {label}
      </Button>
    </div>
  );
}

/** What becomes of the run is told by the assistant's messages. */
async function runResearchAction(app: AppRuntime, runId: string, action: keyof typeof ACTIONS): Promise<void> {
  const login = currentLogin(app);
  const state = app.slice(research);
  if (!login || state.get().busyRunIds.includes(runId)) return;
  const { request, failure } = ACTIONS[action];
  state.set(({ busyRunIds }) => ({ busyRunIds: [...busyRunIds, runId] }));
  try {
    await request(login.accessToken, runId);
  } catch (error) {
    if (login.isCurrent()) app.do.status.showFailedAction(error, failure);
  } finally {
    state.set(({ busyRunIds }) => ({ busyRunIds: busyRunIds.filter((id) => id !== runId) }));
  }
}
