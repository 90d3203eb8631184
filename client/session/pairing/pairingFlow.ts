import { createStore, type StoreApi } from "zustand/vanilla";
import type { PairingOperation } from "../../core/endpoints/signIn.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { AuthReply } from "../../records/session.ts";
import {
  type PairingDiscovery,
  type PairingReference,
  parsePairingInput,
  readPairingDiscovery,
} from "./pairingInput.ts";
import type { PairingReceiver, PairingTransport } from "./pairingTransport.ts";
import { isPairingTerminal, mergePairingView, type PairingView } from "./pairingView.ts";

/** One of the two ends: the signed-in device has a token, the new one wants a session. */
export type PairingSide = { token(): string | undefined } | { onLogin(reply: AuthReply): Promise<void> };

export interface PairingFlowState {
  /** Null where pairing is not offered. */
  server: PairingDiscovery | null;
  open: boolean;
  view: PairingView | null;
  /** The view is of a code that this device has only looked up, and not yet acted on. */
  preview: boolean;
  reference: PairingReference | null;
  receiver: PairingReceiver | null;
  busy: boolean;
  error: string;
  /** Lasts only until a poll gets through. */
  pollError: string;
}

export interface PairingFlow {
  store: StoreApi<PairingFlowState>;
  signedIn: boolean;
  /** Asks whether the server offers pairing. The returned function stops all work. */
  start(): () => void;
  create(deviceName: string): Promise<void>;
  resolve(input: string): Promise<void>;
  claim(deviceName: string): Promise<void>;
  decide(decision: "approve" | "reject"): Promise<void>;
  redeem(): Promise<void>;
  /** Ends the pairing and closes the panel; `restart` leaves the panel open. */
  cancel(): Promise<void>;
  restart(): Promise<void>;
}

const POLL_MS = 2500;
const NO_PAIRING = { view: null, preview: false, reference: null, receiver: null, error: "", pollError: "" };

export function createPairingFlow(transport: PairingTransport, side: PairingSide): PairingFlow {
  const store = createStore<PairingFlowState>(() => ({ server: null, open: false, busy: false, ...NO_PAIRING }));
  const { getState: get, setState: set } = store;
  const signedIn = "token" in side;
  let life = new AbortController();
  let runningPoll: Promise<void> | null = null;

  /** One action at a time, and none beside a poll, whose older answer would undo it. */
  async function act(action: () => Promise<unknown>) {
    if (get().busy) return;
    const { signal } = life;
    set({ busy: true, error: "" });
    try {
      await runningPoll;
      signal.throwIfAborted();
      await action();
      set({ busy: false });
    } catch (failure) {
      const error = describeFailure(failure, "Не удалось выполнить запрос. Начните заново.");
      if (!signal.aborted) set({ busy: false, error });
    }
  }

  async function send(operation: PairingOperation, body: object) {
    const { signal } = life;
    const { server, view: held } = get();
    const { login, ...view } = await transport.request(operation, held?.id, body, signedIn ? side.token() : undefined);
    signal.throwIfAborted();
    if (view.origin !== server?.origin || view.instance_id !== server.instanceId) {
      throw new Error("Сервер изменился. Начните вход заново.");
    }
    return { view: mergePairingView(held, view), login };
  }

  /** Makes this device the one that will get the session. */
  async function enrol(operation: "create" | "claim", body: object, deviceName: string) {
    const { signal } = life;
    const receiver = await transport.receiver();
    signal.throwIfAborted();
    const { verifier: _kept, ...shown } = receiver;
    const { view } = await send(operation, { ...body, ...shown, device_name: deviceName.trim() });
    set({ view, receiver, preview: false });
  }

  const proof = () => ({ receiver_verifier: get().receiver?.verifier });

  async function poll() {
    const { signal } = life;
    try {
      set({ view: (await send("status", proof())).view, pollError: "" });
    } catch (error) {
      if (signal.aborted || hasErrorStatus(error, 429)) return;
      set({ pollError: describeFailure(error, "Не удалось проверить вход. Пробуем снова…") });
    }
  }

  function tick() {
    if (runningPoll || get().busy || !isLive(get())) return;
    runningPoll = poll().finally(() => (runningPoll = null));
  }

  async function end(open: boolean) {
    // A pairing that the server does not hear the end of runs out by itself.
    if (isLive(get())) await send("cancel", proof()).catch(() => {});
    set({ ...NO_PAIRING, open });
  }

  return {
    store,
    signedIn,

    start() {
      const own = (life = new AbortController());
      const timer = setInterval(tick, POLL_MS);
      transport.discover().then(
        (document) => own.signal.aborted || set({ server: readPairingDiscovery(document) }),
        () => own.signal.aborted || set({ server: null }),
      );
      return () => {
        own.abort();
        clearInterval(timer);
        set(store.getInitialState());
      };
    },

    create: (deviceName) =>
      act(async () => {
        if (!signedIn) return enrol("create", { direction: "new_device" }, deviceName);
        set({ view: (await send("create", { direction: "existing_device" })).view });
      }),

    resolve: (input) =>
      act(async () => {
        const { server } = get();
        if (!server) return;
        const reference = parsePairingInput(input, server);
        const { view } = await send("resolve", reference);
        if (signedIn && view.direction !== "new_device")
          throw new Error("Сканируйте QR, показанный на новом устройстве.");
        if (!signedIn && view.direction !== "existing_device") {
          throw new Error("Этот QR должен сканировать пользователь, который уже вошёл.");
        }
        set({ view, reference, preview: true });
      }),

    claim: (deviceName) => act(() => enrol("claim", { ...get().reference }, deviceName)),

    decide: (decision) =>
      act(async () => {
        const { view, reference } = get();
        if (!view?.account) return;
        const seen = { confirmed: true, expected_user_id: view.account.id, comparison_code: view.comparison_code };
        set({ view: (await send(decision, { ...reference, ...seen })).view, preview: false });
      }),

    redeem: () =>
      act(async () => {
        const { view: approved, receiver } = get();
        if (signedIn || !receiver || !approved?.account) return;
        const { device_id, platform } = receiver;
        const body = { ...proof(), device_id, platform, confirmed: true, expected_user_id: approved.account.id };
        const { view, login } = await send("redeem", body);
        if (!login) return set({ view });
        set({ view, receiver: null, reference: null });
        await side.onLogin(login).catch((error: unknown) => {
          // Without its keys the panel would speak as the other device does, of a sign-in that has succeeded.
          set({ receiver });
          throw error;
        });
      }),

    cancel: () => act(() => end(false)),
    restart: () => act(() => end(true)),
  };
}

/** This device takes part in a pairing that has not ended. */
export function isLive({ view, preview }: PairingFlowState): boolean {
  return view !== null && !preview && !isPairingTerminal(view.state);
}
