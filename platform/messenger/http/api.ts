/*
 * Takes an API request from its arrival to its answer. Each one is recorded, matched against the
 * faults set up for its route, has its body read and is then dispatched, unless a fault cuts that
 * short. The outcome is a reply or nothing; nothing, or a fault that loses the answer, breaks the
 * connection. The list of records and the faults are exposed, so that the holder of the API can
 * inspect the one and steer the other.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { JsonRecord } from "../../../client/records/json.ts";
import { authenticate } from "../accounts/sessions.ts";
import type { Messenger } from "../messenger.ts";
import type { StoredFile } from "../organisation.ts";
import { routePath } from "./addresses.ts";
import { dispatch } from "./dispatch.ts";
import { createFaults, type FaultEffect, type Faults } from "./faults.ts";
import { jsonReply, Refusal, Reply } from "./replies.ts";
import { receiveForm } from "./receiveForm.ts";
import { readRequestBody, type RequestBody } from "./requestBody.ts";

export interface RecordedRequest {
  method: string;
  /** Without the prefix `/api` and the query. */
  path: string;
  query: Record<string, string>;
  body: JsonRecord;
  userId?: string;
  /** Absent while the answer is on its way; 0 when it was dropped. */
  status?: number;
}

export interface Api {
  faults: Faults;
  /** The latest requests, oldest first. */
  recorded: RecordedRequest[];
  serves(method: string, address: URL): boolean;
  answer(request: IncomingMessage, response: ServerResponse, address: URL): Promise<void>;
}

const RECORDED_REQUESTS = 5000;

export function createApi(messenger: Messenger): Api {
  const faults = createFaults();
  const recorded: RecordedRequest[] = [];

  /** Only a signed-in user may fill the disk. */
  function readBody(request: IncomingMessage, address: URL, accessToken: string): Promise<RequestBody> {
    // An unknown route has its body read in the ordinary way too; the 404 comes later, from
    // `dispatch`.
    const route = messenger.findRoute(request.method ?? "GET", routePath(address))?.route;
    if (route?.access === "public" || !route?.takesLargeFiles) return readRequestBody(request);
    return receiveForm(request, messenger.files, () => authenticate(messenger, accessToken));
  }

  async function work(request: IncomingMessage, address: URL, record: RecordedRequest, effects: FaultEffect[]) {
    const accessToken = accessTokenOf(request, address);
    // Uploads already on disk that no handler has taken over yet. Whatever is still listed at the
    // end is deleted, so a refusal, a prepared answer or a failing handler leaves no file behind.
    let unused: readonly StoredFile[] = [];
    try {
      const body = await readBody(request, address, accessToken);
      record.body = body.fields;
      unused = body.storedFiles;
      // The body is read and recorded before any fault cuts in. Losing the answer is not handled
      // here, since then the work must still be done.
      if (effects.some((effect) => effect.lose === "request")) return undefined;
      const refusal = effects.find((effect) => effect.refusal)?.refusal;
      if (refusal) throw refusal;
      const prepared = effects.find((effect) => effect.prepared)?.prepared;
      if (prepared) return prepared;
      // The caller is identified only when the route asks for it, so a record of a public route
      // carries no `userId`.
      const result = await dispatch(messenger, { method: record.method, address, body, accessToken }, () => {
        const caller = authenticate(messenger, accessToken);
        record.userId = caller.user.id;
        return caller;
      });
      // The handler succeeded and its files now belong to the state; without this line the
      // `finally` block would delete them.
      unused = [];
      return result instanceof Reply ? result : jsonReply(result);
    } catch (error) {
      if (error instanceof Refusal) return error.toReply();
      // The client broke off before its request had fully arrived, so there is nobody to answer
      // and no server failure to log.
      if (!request.complete) return undefined;
      console.error(`The messenger server failed at ${record.method} ${record.path}`, error);
      return new Refusal(500, "internal_error", "Внутренняя ошибка сервера.").toReply();
    } finally {
      for (const file of unused) messenger.files.remove(file);
    }
  }

  return {
    faults,
    recorded,
    // Addresses under the API prefixes are claimed even when no route matches, so that they get
    // the JSON 404; others are claimed only if a route exists.
    serves: (method, address) =>
      /^\/(api|v1|\.well-known)\//.test(address.pathname) || Boolean(messenger.findRoute(method, address.pathname)),
    async answer(request, response, address) {
      const record: RecordedRequest = {
        method: request.method ?? "GET",
        path: routePath(address),
        query: Object.fromEntries(address.searchParams),
        body: {},
      };
      // The record goes in before the work starts and is filled in as it proceeds. The 5001st
      // pushes out the oldest.
      if (recorded.push(record) > RECORDED_REQUESTS) recorded.shift();
      const effects = faults.strike(record.method, record.path);
      const reply = await work(request, address, record, effects);
      // Waits run one after another once the work is done: delays of 100 and 200 ms add up to
      // about 300.
      for (const effect of effects) await effect.beforeAnswer?.();
      if (reply && !effects.some((effect) => effect.lose)) {
        record.status = reply.status;
        reply.send(response);
      } else {
        record.status = 0;
        breakConnection(request);
      }
    },
  };
}

/** Pictures and downloads cannot send a header, so a read may carry its token in the query. */
function accessTokenOf(request: IncomingMessage, address: URL): string {
  const bearer = /^Bearer (.+)$/.exec(request.headers.authorization ?? "")?.[1];
  // For a method other than GET a token in the query is ignored, and the request counts as having
  // none.
  return bearer ?? (request.method === "GET" ? address.searchParams.get("access_token") : null) ?? "";
}

/** Browsers quietly repeat a request whose connection just closes; a malformed answer fails it for good. */
function breakConnection(request: IncomingMessage): void {
  request.socket?.end("HTTP/1.1 200 OK\r\nContent-Length: 1\r\nContent-Length: 2\r\n\r\n");
}
