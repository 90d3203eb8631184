/*
 * Lets simultaneous GET requests with the same token, path and headers share one reply. The entry
 * is removed once the run settles, so a later read asks the server again.
 */
import { apiRequest, type ApiRequestOptions } from "../requests/apiRequest.ts";
import { type AbortableTask, SharedRun } from "./SharedRun.ts";

export type ReadOptions = Pick<ApiRequestOptions, "token" | "headers" | "signal">;

/** Reads of one key that overlap share a request. Nothing is kept afterwards. */
export class InFlightReads {
  private readonly flights = new Map<string, SharedRun>();

  async run<Result>(key: string, task: AbortableTask<Result>, signal?: AbortSignal): Promise<Result> {
    signal?.throwIfAborted();
    const running = this.flights.get(key);
    const flight = running && !running.aborted ? running : this.start(key, task);
    return flight.join(signal, "Read cancelled") as Promise<Result>;
  }

  private start(key: string, task: AbortableTask<unknown>): SharedRun {
    const flight = new SharedRun(task);
    this.flights.set(key, flight);
    // An aborted run can settle after its successor has taken the key, hence the identity check
    // before deleting.
    flight.whenSettled(() => {
      if (this.flights.get(key) === flight) this.flights.delete(key);
    });
    return flight;
  }
}

const inFlightReads = new InFlightReads();

export function dedupedGet<Reply>(path: string, options: ReadOptions): Promise<Reply> {
  const key = JSON.stringify([options.token, path, options.headers]);
  // The shared run's signal replaces the caller's, so one reader leaving does not cancel the
  // request for the others.
  return inFlightReads.run(key, (signal) => apiRequest<Reply>(path, { ...options, signal }), options.signal);
}
