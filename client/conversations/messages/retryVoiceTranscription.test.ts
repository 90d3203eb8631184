import { expect, test } from "vitest";
import { MEDIA_CHAT } from "../../../platform/messenger/resources/attachments/sampleMedia.ts";
import type { Message } from "../../records/message.ts";
import { until, withGroup } from "../testing/runningClient.ts";
import { retryVoiceTranscription } from "./retryVoiceTranscription.ts";

const RETRY = "POST /v1/conversations/:id/messages/:message/transcription/retry";

test("a retry that fails says why, and a late failure does not undo what the server has told since", async () => {
  const { app, server, open, openChat } = await withGroup(1);
  await openChat(MEDIA_CHAT.id);
  const note = () => open().openWindow.messages.findLast(({ voice }) => voice) as Message;

  server.faults.refuse(RETRY, { status: 409, code: "transcription_retry_unavailable", times: 1 });
  const refused = retryVoiceTranscription(app, note());
  expect(note().transcript_status).toBe("queued");
  await refused;
  expect(note()).toMatchObject({
    transcript_status: "failed",
    transcript_error_message: expect.stringMatching(/^Повторить пока нельзя/),
  });

  const held = server.faults.hold(RETRY);
  server.faults.drop(RETRY, { lose: "answer" });
  const lost = retryVoiceTranscription(app, note());
  await until(() => note().transcript_text);
  held.remove();
  await lost;
  expect(note().transcript_status).toBe("completed");
});
