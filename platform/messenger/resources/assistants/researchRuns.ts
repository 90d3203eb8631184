/*
 * Carries out research as a series of timed steps, shown in an answer stream, and lets the asker
 * stop and resume it. The runs are kept across restarts, while the open streams live in memory. An
 * attempt owns its run as long as streams maps the run to that attempt's stream; cancelling takes
 * the entry away, and the attempt finds out after its wait. A resume writes a new message and
 * continues at stepsDone.
 */
import { randomUUID } from "node:crypto";
import type { MessagePart } from "../../../../client/records/message.ts";
import { announceMessage } from "../../chats/announcements.ts";
import { canSend, findSeat, requireRight, seatIn, type Seat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { openAnswerStream, pause, type AnswerStream } from "./answerStream.ts";
import { researchReport, researchSteps, type ResearchOrder } from "./researchScript.ts";

interface ResearchRequest extends ResearchOrder {
  askerId: string;
  replyToId: string | undefined;
}

interface ResearchRun extends ResearchRequest {
  id: string;
  conversationId: string;
  assistantId: string;
  status: "running" | "paused" | "failed" | "completed";
  /**
   * Also the index of the next step: at 2, a resumed run lists steps 0 and 1 again without a wait
   * and works on step 2.
   */
  stepsDone: number;
  /**
   * Stays true after the first failure, so that a resumed run gets past the flaky step.
   */
  hasFailed: boolean;
  /** The answer of the latest attempt, written or not. */
  messageId: string;
}

const STEP_MS = 1800;
const STOP_TEXTS = {
  paused: "Остановила исследование. Всё найденное сохранено.",
  failed: "Источник не ответил, исследование прервалось. Найденное сохранено, можно повторить.",
};

/** A run takes steps; a cancelled or failed one goes on from its last. Returns what starts one. */
export function researchRuns(messenger: Messenger): (seat: Seat, request: ResearchRequest) => Promise<void> {
  const { organisation } = messenger;
  const runs = messenger.keep("researchRuns", () => new Map<string, ResearchRun>());
  /** Of the runs that can still be cancelled. */
  const streams = new Map<ResearchRun, AnswerStream>();

  async function work(seat: Seat, run: ResearchRun): Promise<void> {
    const stream = openAnswerStream(messenger, seat, run.replyToId);
    streams.set(run, stream);
    run.status = "running";
    run.messageId = stream.messageId;
    messenger.changed();
    for (const [index, { text, isFlaky, ...counts }] of researchSteps(run).entries()) {
      stream.add({ type: "research_progress", text, data: { run_id: run.id, status: run.status, ...counts } });
      if (index < run.stepsDone) continue;
      await pause(messenger, STEP_MS);
      // Cancelled, or even resumed under a new stream, while this attempt waited: it must not
      // touch the run again. On shutdown the status stays "running", which marks the run as cut
      // off at the next start.
      if (streams.get(run) !== stream || messenger.closing.aborted) return;
      if (isFlaky && !run.hasFailed) {
        // stepsDone is left as it is, so the failed step is repeated on resume.
        run.hasFailed = true;
        return stop(run, stream, "failed");
      }
      run.stepsDone++;
      messenger.changed();
    }
    await stream.write("text", researchReport(run));
    if (streams.get(run) !== stream || messenger.closing.aborted) return;
    streams.delete(run);
    run.status = "completed";
    stream.add(summaryPart(run));
    stream.complete();
  }

  function stop(run: ResearchRun, stream: AnswerStream, status: keyof typeof STOP_TEXTS): void {
    streams.delete(run);
    run.status = status;
    stream.add(summaryPart(run), { type: "text", text: STOP_TEXTS[status] });
    stream.complete();
  }

  /** The earlier answer stops offering to go on. */
  function retireAnswer({ conversation }: Seat, run: ResearchRun): void {
    const message = organisation.messages.get(run.messageId);
    const summary = message?.parts?.find(({ type }) => type === "research_summary");
    if (!message || !summary) return;
    // This status belongs to the old message, not to the run, which goes on under a new one.
    summary.data = { run_id: run.id, status: "resumed" };
    announceMessage(messenger, conversation, "message.updated", message);
  }

  function callersRun(request: SignedRequest): ResearchRun {
    const run = runs.get(request.param("run"));
    // Someone outside the chat gets the same 404 as for an unknown id, and so does not learn that
    // the run exists.
    if (!run || !findSeat(organisation, run.conversationId, request.user.id)) {
      throw new Refusal(404, "research_run_not_found", "Исследование не найдено.");
    }
    if (run.askerId !== request.user.id) {
      throw new Refusal(403, "forbidden", "Исследованием управляет тот, кто его запросил.");
    }
    return run;
  }

  messenger.route("POST /v1/assistant-v2/research-runs/:run/cancel", (request) => {
    const run = callersRun(request);
    const stream = streams.get(run);
    // Once the steps are done the report is being written, and that can no longer be cancelled,
    // though the stream is still there.
    if (!stream || run.stepsDone === researchSteps(run).length) {
      throw new Refusal(409, "research_run_not_running", "Исследование уже закончилось.");
    }
    stop(run, stream, "paused");
  });

  messenger.route("POST /v1/assistant-v2/research-runs/:run/resume", (request) => {
    const run = callersRun(request);
    if (run.status !== "paused" && run.status !== "failed") {
      throw new Refusal(409, "research_run_not_resumable", "Это исследование уже продолжено.");
    }
    const seat = seatIn(organisation, run.conversationId, run.assistantId);
    requireRight(canSend(seat));
    // Before work, which puts a new id into run.messageId.
    retireAnswer(seat, run);
    // work sets the status to running before its first await, so a second resume right after gets
    // 409. The response does not wait for the run.
    work(seat, run).catch((error: unknown) => console.error("A research run could not go on", error));
  });

  // What a restart has cut off has failed, and can be resumed.
  for (const run of runs.values().filter(({ status }) => status === "running")) {
    run.status = "failed";
    const seat = findSeat(organisation, run.conversationId, run.assistantId);
    const parts: MessagePart[] = [{ type: "status", text: "Сервер перезапустился" }, summaryPart(run)];
    // The cut-off stream had named this id as its final message, so clients that saw it can
    // replace the stream.
    if (seat) postMessage(messenger, seat, { id: run.messageId, body: STOP_TEXTS.failed, parts });
  }

  return (seat, request) => {
    const run: ResearchRun = {
      ...request,
      id: randomUUID(),
      conversationId: seat.conversation.id,
      assistantId: seat.member.user.id,
      status: "running",
      stepsDone: 0,
      hasFailed: false,
      messageId: "",
    };
    runs.set(run.id, run);
    return work(seat, run);
  };
}

/**
 * Copies the status as it is now, so callers set the run's status first.
 */
function summaryPart({ id, status }: ResearchRun): MessagePart {
  return { type: "research_summary", data: { run_id: id, status } };
}
