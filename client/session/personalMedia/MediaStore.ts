import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { MediaCache } from "./MediaCache.ts";
import type { MediaKind, Revised } from "./mediaKind.ts";

export interface AssetState {
  /** The object address of the loaded file. Empty while the built-in one is in use. */
  url: string;
  busy: boolean;
  error: string;
  /** The file could not be kept on this device. */
  cacheFailed: boolean;
}

export type MediaState<Setting> = AssetState & { setting: Setting };

interface MediaStoreParts<Setting extends Revised> {
  kind: MediaKind<Setting>;
  cache: Pick<MediaCache<Setting>, "read" | "save">;
  /** Throws once the login that the store was made for has ended. */
  accessToken(): string;
  onChange(state: MediaState<Setting>): void;
}

/** Holds one setting and its file for one login: from the cache first, then from the server. A lower revision never wins. */
export class MediaStore<Setting extends Revised> {
  readonly #parts: MediaStoreParts<Setting>;
  readonly #life = new AbortController();
  #state: MediaState<Setting>;
  #refreshing: Promise<void> | null = null;
  #loading: { revision: number; done: Promise<void> } | null = null;

  constructor(parts: MediaStoreParts<Setting>) {
    this.#parts = parts;
    this.#state = { setting: parts.kind.standard, url: "", busy: false, error: "", cacheFailed: false };
  }

  async start(): Promise<void> {
    const cached = await this.#readCache();
    if (cached) await this.accept(cached.setting, cached.blob);
    await this.refresh();
  }

  stop(): void {
    this.#releaseUrl();
    this.#life.abort();
  }

  refresh(): Promise<void> {
    return (this.#refreshing ??= this.#fetchSetting().finally(() => (this.#refreshing = null)));
  }

  /** Takes a setting from wherever it comes. The same revision again retries a file that has failed to load. */
  async accept(setting: unknown, blob?: Blob): Promise<void> {
    const { kind } = this.#parts;
    const held = this.#state.setting.revision;
    if (!this.#active || !kind.isSetting(setting) || setting.revision < held) return;
    if (setting.revision > held) {
      this.#releaseUrl();
      this.#publish({ setting, error: "" });
    }
    const fileId = kind.fileIdOf(setting);
    if (!fileId) return this.#persist(setting);
    if (this.#state.url) return;
    if (this.#loading?.revision === setting.revision) return this.#loading.done;

    const loading = { revision: setting.revision, done: this.#loadFile(setting, fileId, blob) };
    this.#loading = loading;
    await loading.done;
    if (this.#loading === loading) this.#loading = null;
  }

  async upload(file: File): Promise<boolean> {
    const { kind, accessToken } = this.#parts;
    if (this.#state.busy) return false;
    if (!kind.fileTypes.includes(file.type) || file.size === 0 || file.size > kind.maxFileBytes) {
      this.#publish({ error: kind.texts.refusedFile });
      return false;
    }
    return this.#mutate(async (signal) => {
      URL.revokeObjectURL(await kind.decode(file, signal));
      return kind.api.upload(accessToken(), file, signal);
    }, file);
  }

  reset(): Promise<boolean> {
    const { kind, accessToken } = this.#parts;
    return this.#mutate((signal) => kind.api.reset(accessToken(), signal));
  }

  async #mutate(send: (signal: AbortSignal) => Promise<unknown>, file?: File): Promise<boolean> {
    const { kind } = this.#parts;
    if (!this.#active || this.#state.busy) return false;
    this.#publish({ busy: true, error: "" });
    try {
      const reply = await send(this.#life.signal);
      if (!kind.isSetting(reply)) throw new Error(kind.texts.invalidReply);
      await this.accept(reply, file);
      return this.#active;
    } catch (error) {
      this.#publish({ error: describeFailure(error, kind.texts.saveFailed) });
      return false;
    } finally {
      this.#publish({ busy: false });
    }
  }

  async #fetchSetting(): Promise<void> {
    const { kind, accessToken } = this.#parts;
    try {
      if (this.#active) await this.accept(await kind.api.get(accessToken(), this.#life.signal));
    } catch {
      // What is held stays in force, and the next focus or reconnect asks again.
    }
  }

  async #loadFile(setting: Setting, fileId: string, given: Blob | undefined): Promise<void> {
    const { kind, accessToken } = this.#parts;
    try {
      await this.#persist(setting);
      const local = given ?? (await this.#cachedFile(fileId));
      // A damaged copy is no failure yet: the server has the file too.
      const shown = local && (await this.#show(setting, local).catch(() => false));
      if (shown || !this.#isCurrent(setting)) return;
      await this.#show(setting, await kind.api.download(accessToken(), fileId, this.#life.signal));
    } catch (error) {
      if (!this.#isCurrent(setting)) return;
      console.warn(`[settings] the file of the ${kind.field} was not loaded`, error);
      this.#publish({ error: kind.texts.loadFailed });
    }
  }

  /** False when a newer revision has come meanwhile. */
  async #show(setting: Setting, blob: Blob): Promise<boolean> {
    const url = await this.#parts.kind.decode(blob, this.#life.signal);
    if (!this.#isCurrent(setting)) {
      URL.revokeObjectURL(url);
      return false;
    }
    this.#publish({ url, error: "" });
    await this.#persist(setting, blob);
    return true;
  }

  async #cachedFile(fileId: string): Promise<Blob | undefined> {
    const cached = await this.#readCache();
    return cached && this.#parts.kind.fileIdOf(cached.setting) === fileId ? cached.blob : undefined;
  }

  #readCache() {
    return this.#parts.cache.read().catch(() => void this.#publish({ cacheFailed: true }));
  }

  #persist(setting: Setting, blob?: Blob): Promise<void> {
    const stillCurrent = () => this.#isCurrent(setting);
    return this.#parts.cache.save(setting, blob, stillCurrent).catch(() => this.#publish({ cacheFailed: true }));
  }

  #releaseUrl(): void {
    const { url } = this.#state;
    if (!url) return;
    this.#publish({ url: "" });
    URL.revokeObjectURL(url);
  }

  #publish(patch: Partial<MediaState<Setting>>): void {
    if (!this.#active) return;
    this.#state = { ...this.#state, ...patch };
    this.#parts.onChange(this.#state);
  }

  #isCurrent(setting: Setting): boolean {
    return this.#active && setting.revision === this.#state.setting.revision;
  }

  get #active(): boolean {
    return !this.#life.signal.aborted;
  }
}
