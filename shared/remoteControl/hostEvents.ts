/** What the host tells the page of the computer that shares its screen. */
export type RemoteControlHostEvent =
  | { kind: "state"; state: "active"; sessionId: string }
  | { kind: "state"; state: "stopped" | "unavailable"; reason: string }
  /** To be published to this participant only. */
  | { kind: "packet"; destination: string; bytes: number[]; reliable: true };
