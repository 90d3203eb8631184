export interface Revised {
  revision: number;
}

/** All that tells the ringtone from the window background: each is a revised setting that may name one file. */
export interface MediaKind<Setting extends Revised> {
  /** The field that holds the setting, in the slice and in the cache's rows. */
  field: string;
  database: string;
  fileStore: string;
  /** The built-in sound or ground, before anything is known. */
  standard: Setting;
  isSetting(value: unknown): value is Setting;
  fileIdOf(setting: Setting): string | undefined;

  fileTypes: readonly string[];
  maxFileBytes: number;
  /** Checks the content and resolves to an object address, which the caller has to revoke. */
  decode(file: Blob, signal: AbortSignal): Promise<string>;

  api: {
    get(token: string, signal: AbortSignal): Promise<unknown>;
    download(token: string, fileId: string, signal: AbortSignal): Promise<Blob>;
    upload(token: string, file: File, signal: AbortSignal): Promise<unknown>;
    reset(token: string, signal: AbortSignal): Promise<unknown>;
  };
  texts: { refusedFile: string; loadFailed: string; invalidReply: string; saveFailed: string };
}
