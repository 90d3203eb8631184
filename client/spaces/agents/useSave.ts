import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { loadSpaceAgentsSection } from "./agentLoading.ts";

interface Save<Answer> {
  request(token: string): Promise<Answer>;
  savedText: string;
  failureText: string;
  /** Said when the save has worked, but the lists could not be read again. */
  staleText: string;
  onSaved(answer: Answer): void;
}

/** What the server refuses for the sake of one field. */
const REFUSED_FIELDS = new Map([
  ["invalid_title", "title"],
  ["invalid_bot_name", "telegramUsername"],
  ["bot_name_taken", "telegramUsername"],
  ["key_taken", "key"],
  ["invalid_server_url", "serverUrl"],
]);

/** Saves an agent, a skill or a tool server, one at a time, and reads the space's lists again. */
export function useSave(spaceId: string) {
  const app = useApp();
  const { saving, error, code, run } = useFormRequest("Не удалось сохранить");
  const refusedField = REFUSED_FIELDS.get(code);

  function save<Answer>({ request, savedText, failureText, staleText, onSaved }: Save<Answer>): void {
    const login = currentLogin(app);
    if (!login) return;
    const { status } = app.do;
    void run(async () => {
      status.setErrorText("");
      const answer = await request(login.accessToken);
      // From here on it is saved: calling it a failure would invite a second copy.
      await loadSpaceAgentsSection(app, spaceId).catch((failure: unknown) => {
        console.warn("[agents] the lists were not read after a save", failure);
        if (login.isCurrent()) status.setErrorText(staleText);
      });
      if (!login.isCurrent()) return;
      status.setStatusText(savedText);
      onSaved(answer);
    }, failureText);
  }

  return {
    saving,
    /** What no field explains. */
    error: refusedField ? "" : error,
    /** For the row of that field. */
    refusalAt: (field: string) => (field === refusedField ? { error, ref: takeFocus } : {}),
    save,
  };
}

function takeFocus(field: HTMLElement | null): void {
  field?.focus();
}
