import { arrivalReport } from "./controlPackets.ts";
import { stepsFrom } from "./mediaPackets.ts";

const REPORT_MS = 100;
const MOST_REPORTED = 500;
/** The unit in which packets say when they were sent. */
const UNIT_MS = 1000 / 2 ** 18;

/**
 * Tells a page which of its packets came, and when, from which it works out how much the line carries. A line within
 * one machine delays nothing, so a packet came when it was sent: anything else would be this process being busy.
 */
export class Arrivals {
  #first: number | undefined;
  /** From the first on. A packet that is missing leaves a hole. */
  #times: number[] = [];
  #time = 0;
  #sent = 0;
  #reportedAt = 0;
  #reports = 0;

  /** `number` counts the packets of all tracks, and `sent` is in 24 bits. Gives a report when one is due. */
  add(ssrc: number, number: number, sent: number): Buffer | undefined {
    this.#time += (((sent - this.#sent) << 8) >> 8) * UNIT_MS;
    this.#sent = sent;
    if (this.#first === undefined || stepsFrom(this.#first, number) > MOST_REPORTED) {
      this.#first = number;
      this.#times = [];
    }
    const index = stepsFrom(this.#first, number);
    // It was overtaken, and has been reported as missing.
    if (index < 0) return undefined;
    this.#times[index] = this.#time;
    if (Math.abs(this.#time - this.#reportedAt) < REPORT_MS) return undefined;

    const report = arrivalReport({ ssrc, first: this.#first, times: this.#times, count: this.#reports++ });
    this.#reportedAt = this.#time;
    this.#first = (this.#first + this.#times.length) & 0xffff;
    this.#times = [];
    return report;
  }
}
