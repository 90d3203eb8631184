/**
 * Lets two script worlds call each other through custom events on their common window. A call goes
 * out as one event, and the listener on the other side runs the offered function and posts its
 * outcome back before the first dispatch returns, so calls are synchronous. On the way, a function
 * or promise is replaced by a marker with a name, under which one side keeps or follows the
 * original and the other builds its twin. A promise settles later, through an event of its own.
 */
type Callable = (...values: never[]) => unknown;

export interface WorldLink {
  offer(name: string, callable: Callable): void;
  call(name: string, ...values: unknown[]): unknown;
}

/**
 * Joins the page's script world and the preload's, which share nothing but the DOM. Values are copied, and
 * functions and promises get a twin on the other side. Its source runs in both worlds, so it stands alone.
 */
export function linkWorlds(secret: string, side: "page" | "preload"): WorldLink {
  type Outcome = { value: unknown } | { failure: string };
  type Twin = { twin: "function" | "promise"; name: string };

  const other = side === "page" ? "preload" : "page";
  const offered = new Map<string, Callable>();
  const dispatch = window.dispatchEvent.bind(window);
  const post = (kind: string, detail: unknown) => dispatch(new CustomEvent(`${secret}:${other}:${kind}`, { detail }));
  const listen = <Detail>(kind: string, listener: (detail: Detail) => void) =>
    window.addEventListener(`${secret}:${side}:${kind}`, (event) => listener((event as CustomEvent).detail));
  const awaited = new Map<string, (outcome: Outcome) => void>();
  const failureOf = (error: unknown) => ({ failure: error instanceof Error ? error.message : String(error) });
  let lastTwin = 0;
  let lastOutcome: Outcome = { value: undefined };

  function mapMembers(value: unknown, convert: (member: unknown) => unknown): unknown {
    if (Array.isArray(value)) return value.map(convert);
    // Only arrays and plain objects are walked. A Date, a byte array or a primitive is passed on
    // as it is.
    if (Object.prototype.toString.call(value) !== "[object Object]") return value;
    return Object.fromEntries(Object.entries(value as object).map(([key, member]) => [key, convert(member)]));
  }

  function outgoing(value: unknown): unknown {
    if (typeof value !== "function" && !(value instanceof Promise)) return mapMembers(value, outgoing);
    const name = String(++lastTwin);
    if (typeof value === "function") {
      offered.set(name, value as Callable);
      return { [secret]: { twin: "function", name } };
    }
    void value
      .then((result) => ({ value: outgoing(result) }), failureOf)
      .then((outcome) => post("settle", { name, outcome }));
    return { [secret]: { twin: "promise", name } };
  }

  function incoming(value: unknown): unknown {
    // Null, undefined and ordinary values have no marker, so they end up with no twin and fall
    // through to the copy below.
    const { twin, name = "" } = (value as Record<string, Twin> | null)?.[secret] ?? {};
    if (twin === "function") return (...values: unknown[]) => call(name, ...values);
    if (twin === "promise") return new Promise<Outcome>((resolve) => awaited.set(name, resolve)).then(resultOf);
    return mapMembers(value, incoming);
  }

  function resultOf(outcome: Outcome): unknown {
    // Only the message of an error crosses over, so its class and stack are lost. The twin of a
    // rejected promise rejects through this line too.
    if ("failure" in outcome) throw new Error(outcome.failure);
    return incoming(outcome.value);
  }

  /** Events are dispatched at once, so the outcome is here when `post` returns. */
  function call(name: string, ...values: unknown[]): unknown {
    // This failure stands if no return event replaces it. Each side has its own variable, and a
    // nested call is over before the outer return is posted, so the outer call still reads its own
    // outcome.
    lastOutcome = { failure: "An object could not be cloned." };
    post("call", { name, values: outgoing(values) });
    return resultOf(lastOutcome);
  }

  listen<{ name: string; values: unknown }>("call", ({ name, values }) => {
    try {
      // A name that was never offered gives undefined, not a failure.
      post("return", { value: outgoing(offered.get(name)?.(...(incoming(values) as never[]))) });
    } catch (error) {
      post("return", failureOf(error));
    }
  });
  listen<Outcome>("return", (outcome) => (lastOutcome = outcome));
  listen<{ name: string; outcome: Outcome }>("settle", ({ name, outcome }) => {
    awaited.get(name)?.(outcome);
    awaited.delete(name);
  });
  return { offer: (name, callable) => void offered.set(name, callable), call };
}
