import { refreshCallConfig } from "../../calls/state/callConfiguration.ts";
import { upsertCallSnapshot } from "../../calls/state/callIntake.ts";
import { beginEntry, mayInterrupt } from "../../calls/state/interruption.ts";
import { apiOpenPhoneConversation, type PhoneConversationInput } from "../../core/endpoints/telephony.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

/** Opens the chat with a number, and shows the call that was placed with it. A failure is in the error line. */
export async function handleCreatePhoneConversation(app: AppRuntime, input: PhoneConversationInput): Promise<void> {
  if (input.startCall && !(await mayInterrupt(app))) return;
  const login = currentLogin(app);
  // A second press may come before the button has been disabled.
  if (!login || app.slice(statusLine).get().busy) return;
  const intent = app.do.navigation.beginNavigationIntent();
  const entry = beginEntry(app);
  const isWanted = () => login.isCurrent() && app.do.navigation.isNavigationIntentCurrent(intent);
  app.do.status.setErrorText("");
  await app.do.status.whileBusy(async () => {
    try {
      await refreshCallConfig(app);
      if (!isWanted() || entry.isOvertaken()) return;
      const upsertAnswer = app.do.conversations.expectConversation();
      const { conversation, call } = await apiOpenPhoneConversation(login.accessToken, input);
      if (!login.isCurrent()) return;
      upsertAnswer(conversation);
      // The chat would put aside the call that the user has answered meanwhile.
      if (call && entry.isOvertaken()) return await app.do.calls.enterPlacedCall({ call }, entry);
      if (!isWanted()) return void (call && upsertCallSnapshot(app, call));
      app.do.navigation.showInList();
      app.do.opening.selectConversation(conversation.id, { messageNavigationIntent: intent });
      if (call) await app.do.calls.enterPlacedCall({ call }, entry);
      else app.do.status.setNotice("Телефонный диалог создан.");
    } catch (error) {
      if (isWanted()) app.do.status.showFailedAction(error, "Не удалось создать телефонный диалог");
    }
  });
}
