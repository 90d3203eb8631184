import { createRef } from "react";
import { createStore } from "zustand/vanilla";
import type { MeetingRecap, RecapTurn } from "../../../records/recap.ts";
import { RecapPlayer } from "../player/RecapPlayer.ts";
import { RecapIndex } from "../RecapIndex.ts";

export interface RecapViewState {
  /** Empty for the overview. */
  readonly topicId: string;
  readonly transcriptOpen: boolean;
  readonly turnId: string;
  /** The turns behind the item that was followed into the transcript. */
  readonly sourceIds: readonly string[];
  readonly query: string;
  readonly speaker: string;
  /** The transcript goes with the recording. */
  readonly following: boolean;
  readonly videoShown: boolean;
}

export interface RecapTurnsHandle {
  /** Scrolls the shortest way, or brings it to the top for the focus. */
  reveal(turnId: string, options?: { focus?: boolean }): void;
}

const UNFILTERED = { query: "", speaker: "", following: false };

/** What one open recap shows, and its moves between the notes, the transcript and the recording. */
export class RecapView {
  readonly doc: MeetingRecap;
  readonly index: RecapIndex;
  readonly hasMedia: boolean;
  readonly player = new RecapPlayer();
  readonly store = createStore<RecapViewState>(() => ({
    ...UNFILTERED,
    topicId: "",
    transcriptOpen: false,
    turnId: "",
    sourceIds: [],
    videoShown: false,
  }));
  readonly notes = createRef<HTMLDivElement>();
  readonly turns = createRef<RecapTurnsHandle>();
  /** Where the reader left the notes. */
  #left: { focused: Element | null; top: number } | undefined;
  #frame = 0;

  constructor(doc: MeetingRecap) {
    this.doc = doc;
    this.index = new RecapIndex(doc);
    this.hasMedia = Boolean(doc.media_url);
  }

  /** Follows the recording and the page's address until the clean-up. */
  listen(): () => void {
    const stopFollowing = this.player.store.subscribe(({ time }, before) => {
      if (time !== before.time) this.#follow(time);
    });
    const readAddress = () => this.#openNamedTurn(new URLSearchParams(location.hash.slice(1)));
    readAddress();
    addEventListener("popstate", readAddress);
    return () => {
      stopFollowing();
      removeEventListener("popstate", readAddress);
      cancelAnimationFrame(this.#frame);
    };
  }

  selectTopic(topicId: string): void {
    this.store.setState({ topicId, transcriptOpen: false });
    this.#soon(() => {
      if (!topicId) return this.notes.current?.scrollTo({ top: 0 });
      const section = topicElement(topicId);
      section?.scrollIntoView({ block: "start" });
      section?.querySelector<HTMLElement>("h2")?.focus({ preventScroll: true });
    });
  }

  openTranscript(turnId: string, sourceIds: readonly string[] = []): void {
    const { topicId, transcriptOpen } = this.store.getState();
    if (!transcriptOpen) this.#left = { focused: document.activeElement, top: this.notes.current?.scrollTop ?? 0 };
    const topic = this.index.topicOf(turnId);
    this.store.setState({ ...UNFILTERED, transcriptOpen: true, turnId, sourceIds, topicId: topic?.id ?? topicId });
    this.#soon(() => {
      if (topic && this.notes.current?.checkVisibility()) topicElement(topic.id)?.scrollIntoView({ block: "start" });
      this.turns.current?.reveal(turnId, { focus: true });
    });
  }

  closeTranscript(): void {
    this.store.setState({ transcriptOpen: false });
    this.#soon(() => {
      const { focused, top = 0 } = this.#left ?? {};
      this.notes.current?.scrollTo({ top });
      if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    });
  }

  /** One of several sources: the others stay at hand. */
  selectSource(turnId: string): void {
    this.store.setState({ ...UNFILTERED, turnId });
    this.#soon(() => this.turns.current?.reveal(turnId, { focus: true }));
  }

  filterTranscript(filter: Partial<Pick<RecapViewState, "query" | "speaker">>): void {
    this.store.setState({ ...filter, following: false });
  }

  setFollowing(following: boolean): void {
    this.store.setState({ following });
    if (!following) return;
    this.#follow(this.player.store.getState().time);
    this.turns.current?.reveal(this.store.getState().turnId);
  }

  showVideo(videoShown: boolean): void {
    this.store.setState({ videoShown });
  }

  listenFrom({ start_seconds }: RecapTurn): void {
    if (start_seconds === undefined || !this.hasMedia) return;
    this.player.seek(start_seconds);
    this.setFollowing(true);
    this.player.setPlaying(true);
  }

  /** Whether there was something to close before the viewer itself. */
  stepBack(): boolean {
    const { videoShown, transcriptOpen } = this.store.getState();
    if (videoShown) this.showVideo(false);
    else if (transcriptOpen) this.closeTranscript();
    return videoShown || transcriptOpen;
  }

  #follow(time: number): void {
    const { following, transcriptOpen, query, speaker, turnId } = this.store.getState();
    if (!following || !transcriptOpen || query || speaker) return;
    const spoken = this.index.turnAt(time);
    if (!spoken || spoken.id === turnId) return;
    this.store.setState({ turnId: spoken.id });
    this.turns.current?.reveal(spoken.id);
  }

  #openNamedTurn(address: URLSearchParams): void {
    const turn = this.index.turn(address.get("turn") ?? "");
    if (turn && address.get("recap") === this.doc.revision) this.openTranscript(turn.id);
  }

  /** Once the change has been drawn, unless the user has moved on by then. */
  #soon(step: () => void): void {
    cancelAnimationFrame(this.#frame);
    const focused = document.activeElement;
    this.#frame = requestAnimationFrame(() => {
      if (document.activeElement === focused || document.activeElement === document.body) step();
    });
  }
}

export function topicElementId(topicId: string): string {
  return `recap-topic-${topicId}`;
}

function topicElement(topicId: string): HTMLElement | null {
  return document.getElementById(topicElementId(topicId));
}
