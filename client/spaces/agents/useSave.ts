import { useFormRequest, type KeptRequest } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import { useIsShown } from "../../frame/forms/useIsShown.ts";
import { currentLogin } from "../../session/login.ts";
import { loadSpaceAgentsSection } from "./agentLoading.ts";

interface Edited<Fields> {
  /** As the form has it. */
  readonly shown: Fields;
  readonly typed: Partial<Fields>;
  /** As it is by now, unless it is gone. */
  read(token: string): Promise<Fields | undefined>;
}

interface Save<Fields, Answer> {
  /** None for a new one. */
  edited?: Edited<Fields>;
  /** It writes the whole record, and so has to keep the `news` of what others have saved meanwhile. */
  request(token: string, news: Partial<Fields>): Promise<Answer>;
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

/** For whoever has left the form, which says it by itself. */
const OVERTAKEN = "Пока вы редактировали, это изменили. Откройте форму снова: ваш вариант сохранился в ней.";

/** Saves an agent, a skill or a tool server, one at a time, and reads the space's lists again. */
export function useSave(spaceId: string, form: KeptRequest & { forget(): void }) {
  const app = useApp();
  const { saving, error, code, run } = useFormRequest("Не удалось сохранить", form);
  const refusedField = REFUSED_FIELDS.get(code);
  const isShown = useIsShown();

  function save<Fields extends object, Answer>(wanted: Save<Fields, Answer>): void {
    const { savedText, failureText, staleText, onSaved } = wanted;
    const login = currentLogin(app);
    if (!login) return;
    const { status } = app.do;
    void run(async () => {
      status.setErrorText("");
      const sent = await send(login.accessToken, wanted);
      if (!sent) {
        if (!isShown() && login.isCurrent()) status.setErrorText(`${failureText}. ${OVERTAKEN}`);
        return loadSpaceAgentsSection(app, spaceId);
      }
      // From here on it is saved: calling it a failure would invite a second copy.
      await loadSpaceAgentsSection(app, spaceId).catch((failure: unknown) => {
        console.warn("[agents] the lists were not read after a save", failure);
        if (login.isCurrent()) status.setErrorText(staleText);
      });
      form.forget();
      if (!login.isCurrent()) return;
      status.setStatusText(savedText);
      onSaved(sent.answer);
    }, failureText);
  }

  return {
    saving,
    /** What no field explains. */
    error: refusedField ? "" : error,
    /** For the row of that field. */
    refusalAt: (field: string) => (field === refusedField ? { error, ref: takeFocus } : {}),
    save,
    isShown,
  };
}

/** Null when the form has to show first what somebody else has saved. */
async function send<Fields extends object, Answer>(token: string, { edited, request }: Save<Fields, Answer>) {
  const stored = await edited?.read(token);
  const news = edited && stored ? savedMeanwhile(edited.shown, edited.typed, stored) : {};
  return news && { answer: await request(token, news) };
}

function takeFocus(field: HTMLElement | null): void {
  field?.focus();
}
