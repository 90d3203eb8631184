import assert from "node:assert/strict";
import type { Page, Request } from "playwright";

/** One thing that the start fetched before its list showed. */
export interface Step {
  url: string;
  /** Missing for a script. */
  request?: { method: string; headers: Record<string, string>; body: string | null };
  /** The earlier steps that had been answered when this one began. */
  after: number[];
}

/** The scripts and requests that were done by the time that `start` gives, in the order in which they began. */
export async function recordSteps(page: Page, start: () => Promise<number>): Promise<Step[]> {
  const sent: Request[] = [];
  page.on("request", (request) => sent.push(request));
  const readyAt = await start();
  const resources = await page.evaluate(() =>
    performance.getEntriesByType("resource").map((entry) => entry.toJSON() as PerformanceResourceTiming),
  );
  const done = resources.filter(
    ({ name, initiatorType, responseEnd }) => responseEnd <= readyAt && (initiatorType === "fetch" || isScript(name)),
  );

  return done.map(({ name: url, startTime }) => {
    const after = done.flatMap(({ responseEnd }, index) => (responseEnd < startTime ? [index] : []));
    if (isScript(url)) return { url, after };
    const place = sent.findIndex((request) => request.url() === url);
    const [request] = sent.splice(place, 1);
    assert(request && place >= 0, `${url} was not recorded`);
    return { url, after, request: { method: request.method(), headers: request.headers(), body: request.postData() } };
  });
}

/**
 * The only script of the empty page. It loads the scripts without running them and takes the answers without keeping
 * them; what went side by side does so again. The recorded tokens are spent, so it keeps its own session going.
 */
export async function repeatSteps(steps: Step[]): Promise<void> {
  const key = "velmo.auth.session";
  let session = JSON.parse(localStorage.getItem(key) ?? "") as { accessToken: string; refreshToken: string };

  function loadScript(href: string) {
    return new Promise((onload, onerror) => {
      const link = Object.assign(document.createElement("link"), { rel: "modulepreload", href, onload, onerror });
      document.head.append(link);
    });
  }

  async function send({ url, request }: Step) {
    if (!request) return loadScript(url);
    const { method, headers } = request;
    const renews = url.endsWith("/auth/refresh");
    const response = await fetch(url, {
      method,
      headers: headers.authorization ? { ...headers, authorization: `Bearer ${session.accessToken}` } : headers,
      body: renews ? JSON.stringify({ refresh_token: session.refreshToken }) : request.body,
    });
    if (!response.ok) throw new Error(`${url} answered ${response.status}`);
    if (!renews) return response.body?.pipeTo(new WritableStream());
    const pair = (await response.json()) as { access_token: string; refresh_token: string };
    session = { accessToken: pair.access_token, refreshToken: pair.refresh_token };
    localStorage.setItem(key, JSON.stringify(session));
  }

  const answers: Promise<unknown>[] = [];
  for (const step of steps) answers.push(Promise.all(step.after.map((index) => answers[index])).then(() => send(step)));
  await Promise.all(answers);
}

function isScript(url: string): boolean {
  return url.endsWith(".js");
}
