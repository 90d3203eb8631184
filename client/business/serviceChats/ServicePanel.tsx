/*
 * Decides whether a chat gets a service panel, and draws the operator's actions, a pager over the
 * unresolved tickets and a note. A press calls a service chat handler, and what that stores in the
 * slices comes back through the hooks here. Panel holds the one open form for the whole tree: the
 * pager and its card receive functions to open and close it, so opening one form replaces another.
 * Whether the panel is hidden lies in a shared slice instead, which outlives the component and is
 * therefore reset when it unmounts.
 */
import { useEffect, useRef, useState, type MouseEvent, useMemo } from "react";
import { isOwnSpaceServiceChat, serviceFolderOf } from "../../conversations/display/serviceChats.ts";
import { useUserFacts, type UserFacts } from "../../conversations/display/userFacts.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { spaceFolders, type SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ChevronLeftGlyph, ChevronRightGlyph, ChevronUpGlyph } from "../../look/icons/glyphs.ts";
import type { ClientServiceRequest } from "../../records/clientService.ts";
import type { ConversationSummary, ServiceState } from "../../records/conversation.ts";
import { afterPaint } from "../../runtime/afterPaint.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { NewRequestForm, QueueForm } from "./ServiceForms.tsx";
import { ServiceRequestCard } from "./ServiceRequestCard.tsx";
import { serviceRequests } from "./serviceState.ts";
import "./serviceChats.css";

/** One form at a time, opened by the button that it hangs on. */
interface OpenForm {
  /**
   * "queue", "request", or "case:" followed by a ticket's id. The id tells the pager which ticket
   * is being edited.
   */
  name: string;
  anchor: Element;
}

/** What an operator does with the chat of a client, above its messages. */
export function ServicePanel({ chat }: { chat: ConversationSummary }) {
  const me = useUserFacts();
  const isHidden = useSlice(serviceRequests, (state) => state.isPanelHidden);
  const { service_state: state } = chat;
  // Stands after the hooks, which React must meet in the same order at each render.
  if (!state || !isOwnSpaceServiceChat(chat, me)) return null;
  // Another chat, and this one in another queue, begins with everything closed.
  return <Panel key={`${chat.id} ${state.queue_folder_id}`} chat={chat} state={state} isHidden={isHidden} />;
}

function Panel({ chat, state, isHidden }: { chat: ConversationSummary; state: ServiceState; isHidden: boolean }) {
  const app = useApp();
  const me = useUserFacts();
  const busy = useSlice(statusLine, (line) => line.busy);
  const [form, setForm] = useState<OpenForm | null>(null);
  // An empty space id in the service state also falls back to that of the chat.
  const targets = useQueueTargets(state.space_id || chat.space_id);
  const active = useActiveRequests(chat.id);
  // Runs on unmount, so a panel hidden in one chat doesn't stay hidden in the next.
  useEffect(() => () => app.slice(serviceRequests).set({ isPanelHidden: false }), [app]);
  const panel = useRef<HTMLElement>(null);
  // Returning null keeps the component mounted. Were it unmounted on hiding, the cleanup above
  // would show the panel again at once.
  if (isHidden) return null;

  /** The pressed button may go with what it was about. The keyboard then stays in the panel. */
  async function keepFocus(action: Promise<boolean>) {
    // Whether the action succeeded makes no difference here.
    await action;
    // The button leaves the page only when React has drawn the new state, so focus can't be judged
    // earlier.
    await afterPaint();
    // Focus falls to the body when its element is removed. If the user has moved on to another
    // field, it is left there. The section can take focus from code because of its tabIndex of -1.
    if (document.activeElement === document.body) panel.current?.focus();
  }

  const actions = app.do.serviceChats;
  const isResolved = state.status === "resolved";
  const queue = state.queue_title || "Очередь";
  const responsible = state.responsible_name ? ` · ${state.responsible_name}` : "";
  const closeForm = () => setForm(null);
  /** For a button that opens a form, and closes it again. */
  const opener = (name: string) => ({
    "aria-expanded": form?.name === name,
    // With "queue" open, pressing "request" replaces it, and pressing "queue" again gives null.
    // The currentTarget is the button itself, even when the click lands on something inside it.
    onClick: ({ currentTarget }: MouseEvent) => setForm(form?.name === name ? null : { name, anchor: currentTarget }),
  });

  return (
    <section ref={panel} className="servicePanel" aria-label="Сервисное обслуживание" tabIndex={-1}>
      <header className="serviceHead">
        <div>
          <h3>Обращения</h3>
          <p>{isResolved ? `Обработано · ${queue}` : `${queue}${responsible}`}</p>
        </div>
        <div className="serviceActions">
          {isResolved ? (
            <Button size="small" disabled={busy} onClick={() => void actions.returnServiceChatToQueue(chat.id)}>
              Вернуть
            </Button>
          ) : (
            <>
              {targets?.length !== 0 && (
                // There from the start, so that the buttons beside it stay where they are.
                <Button size="small" variant="quiet" disabled={busy || !targets} {...opener("queue")}>
                  Перевести
                </Button>
              )}
              <Button size="small" variant="quiet" disabled={busy} {...opener("request")}>
                Создать тикет
              </Button>
              {state.responsible_user_id ? (
                <Button
                  size="small"
                  variant="quiet"
                  title="Снять ответственного"
                  disabled={busy}
                  onClick={() => void actions.handleClearServiceResponsible(chat.id)}
                >
                  Убрать ответственного
                </Button>
              ) : (
                <Button
                  size="small"
                  title="Взять в работу"
                  disabled={busy}
                  onClick={() => void actions.handleAcceptServiceChat(chat.id)}
                >
                  Взять в работу
                </Button>
              )}
              <Button
                size="small"
                variant="quiet"
                title={active && active.length > 0 ? "Сначала обработайте активные тикеты" : undefined}
                disabled={busy || active?.length !== 0}
                onClick={() => void keepFocus(actions.handleResolveServiceChat(chat.id))}
              >
                Завершить
              </Button>
            </>
          )}
        </div>
        <IconButton
          size="small"
          icon={ChevronUpGlyph}
          label="Скрыть панель обращений"
          title="Скрыть панель"
          onClick={() => {
            // The form's state outlives hiding, because Panel stays mounted. Left open, the form
            // would be back as soon as the flag is cleared.
            closeForm();
            app.slice(serviceRequests).set({ isPanelHidden: true });
          }}
        />
      </header>
      {!isResolved && active && active.length > 0 && (
        <ActiveRequests
          chatId={chat.id}
          active={active}
          busy={busy}
          form={form}
          opener={opener}
          onCloseForm={closeForm}
          onResolve={(requestId) => void keepFocus(actions.handleResolveServiceRequest(chat.id, requestId))}
        />
      )}
      {/* One line for all states: a panel that shrank in between would pull the thread off its end. */}
      <p className="serviceNote">{isResolved ? resolvedNote(chat, me) : activeNote(active)}</p>
      {form?.name === "queue" && targets && (
        <QueueForm
          chatId={chat.id}
          anchor={form.anchor}
          targets={targets}
          queueId={state.queue_folder_id ?? ""}
          onClose={closeForm}
        />
      )}
      {form?.name === "request" && <NewRequestForm chatId={chat.id} anchor={form.anchor} onClose={closeForm} />}
    </section>
  );
}

/**
 * Meant for a resolved chat, where having a service folder is taken to mean that it lies in the
 * archive.
 */
function resolvedNote(chat: ConversationSummary, me: UserFacts): string {
  const place = serviceFolderOf(chat, me)
    ? "Чат обработан и находится в архиве."
    : "Чат обработан. Найти его можно поиском.";
  return `${place} Новое сообщение клиента вернет его в очередь автоматически.`;
}

/**
 * Tells apart the same three cases as the button that finishes the chat: it is disabled while the
 * tickets are unknown, enabled for an empty list, and disabled again while one is active.
 */
function activeNote(active: readonly ClientServiceRequest[] | undefined): string {
  if (!active) return "Загружаем запросы…";
  if (active.length === 0) return "Активных запросов нет.";
  return "Чтобы завершить чат, сначала обработайте все активные тикеты.";
}

/** Undefined while they are loading. */
function useActiveRequests(chatId: string): readonly ClientServiceRequest[] | undefined {
  // No entry means that the tickets haven't been read, while an empty array means that there are
  // none. The two must not be merged, or a chat could be finished before its tickets are known.
  const requests = useSlice(serviceRequests, (state) => state.requestsByChat[chatId]);
  // Whatever isn't "resolved" counts as active, a missing or unfamiliar status included. The
  // filter stands outside the selector, which so returns the stored array and not a new one at
  // each call.
  return requests?.filter(({ status }) => status !== "resolved");
}

interface ActiveRequestsProps {
  chatId: string;
  active: readonly ClientServiceRequest[];
  busy: boolean;
  form: OpenForm | null;
  /**
   * Gives the props to spread on a button that toggles the form of this name.
   */
  opener(name: string): object;
  onCloseForm(): void;
  onResolve(requestId: string): void;
}

/**
 * Shows one ticket at a time. The place is an index, so it has to be fitted to the list again
 * whenever tickets come or go.
 */
function ActiveRequests({ chatId, active, busy, form, opener, onCloseForm, onResolve }: ActiveRequestsProps) {
  const [place, setPlace] = useState(0);
  // A colleague's new ticket comes first, and must not take away one whose form is being filled in.
  const edited = active.findIndex(({ id }) => form?.name === `case:${id}`);
  // An open ticket form wins over the stored place. Otherwise the place is cut to the last index:
  // place 2 with one ticket left gives min(2, 0) = 0. The inner max keeps an empty list from
  // giving -1.
  const shown = edited < 0 ? Math.min(place, Math.max(active.length - 1, 0)) : edited;
  // Setting state while rendering makes React render again before it goes on to the children. It
  // ends there, since the two are then equal. Storing the place also keeps the pager on an edited
  // ticket after its form closes.
  if (shown !== place) setPlace(shown);
  const request = active[shown];
  if (!request) return null;

  // Closes the form first, since an open ticket form would hold the pager on its own ticket. The
  // pager's buttons are disabled at both ends, which keeps the new place within the list.
  const step = (by: number) => {
    onCloseForm();
    setPlace(shown + by);
  };
  return (
    <div className="serviceRequests">
      <div className="servicePager" role="group" aria-label="Активные тикеты">
        <IconButton
          size="small"
          icon={ChevronLeftGlyph}
          label="Предыдущий тикет"
          disabled={shown === 0}
          onClick={() => step(-1)}
        />
        <span>
          Тикет {shown + 1} из {active.length}
        </span>
        <IconButton
          size="small"
          icon={ChevronRightGlyph}
          label="Следующий тикет"
          disabled={shown === active.length - 1}
          onClick={() => step(1)}
        />
      </div>
      <ServiceRequestCard
        key={request.id}
        chatId={chatId}
        request={request}
        busy={busy}
        caseAnchor={form?.name === `case:${request.id}` ? form.anchor : null}
        caseOpener={opener(`case:${request.id}`)}
        onCloseForm={onCloseForm}
        onResolve={() => onResolve(request.id)}
      />
    </div>
  );
}

/** The enabled queues of the space whose folders the user sees. Null while they are not known. */
function useQueueTargets(spaceId: string | undefined): readonly SpaceChatFolder[] | null {
  const queues = useSlice(serviceQueues, (state) => state.queuesBySpace[spaceId ?? ""]);
  const folders = useSlice(spaceFolders, (state) => state.folders);
  return useMemo(() => {
    // Null leaves the button for moving the chat in place but disabled. An empty list, known to
    // hold no queue, removes it.
    if (!queues) return null;
    // A queue without the flag counts as enabled. Only an explicit false takes it out.
    const enabled = new Set(queues.filter((queue) => queue.enabled !== false).map((queue) => queue.space_folder_id));
    // Filtering the folders, not the queues, keeps the folders' order and drops a queue whose
    // folder isn't among them: enabled queues 1 and 2 with folders 2 and 3 give folder 2.
    return folders.filter(({ id }) => enabled.has(id));
  }, [queues, folders]);
}
