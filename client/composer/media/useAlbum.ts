import { useLayoutEffect, useRef, useState } from "react";
import {
  type EditHistoryAction,
  editHistoryOf,
  editStateKey,
  mediaEditHistoryReducer,
  withFileEditMeta,
} from "../../core/media/editHistory.ts";
import { defaultEditRecipe } from "../../core/media/editRecipe.ts";
import {
  copyOfFile,
  editMetaOf,
  fileEditKey,
  getFileEditMeta,
  type PendingImageEdit,
  setFileEditMeta,
} from "../../core/media/fileEditMeta.ts";
import { needsRendering, renderMediaFile } from "../../core/media/mediaImage.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { movedTo } from "./albumRules.ts";

export interface AlbumHost {
  /** Never empty. Pictures carry their edit record. */
  files: readonly File[];
  onChange(files: File[]): void;
  /** Made ready. What has joined the host's files meanwhile is not among them. */
  onSend(files: File[]): unknown;
  /** Resolves once they are on the device: what was paid for must outlive a reload. */
  onPersistFiles?(files: File[]): Promise<void>;
}

export interface Album {
  /** The one on view. */
  attachment: File;
  working: boolean;
  error: string;
  show(file: File): void;
  move(file: File, index: number): void;
  remove(file: File): void;
  /** Changes the attachment on view. False when that failed. */
  edit(action: EditHistoryAction): Promise<boolean>;
  setAsFile(asFile: boolean): Promise<boolean>;
  send(): Promise<boolean>;
  /** The attachment as it is now. Nothing once it is removed, or the dialog closed. */
  find(key: string): File | undefined;
  /** A photo with a pending AI job is not sent. Like `applyAiResult`, it rejects with a text for the user. */
  setPendingAi(key: string, pending: PendingImageEdit | undefined): Promise<void>;
  applyAiResult(job: PendingImageEdit, result: File): Promise<void>;
}

/**
 * What can be done to the host's files. One slow operation runs at a time, and its result counts only if the dialog
 * is still open and what it started from is still there.
 */
export function useAlbum(host: AlbumHost): Album {
  const { files, onChange } = host;
  const [keyOnView, setKeyOnView] = useState("");
  const [working, setWorking] = useState(false);
  const [error, setError] = useState("");
  const running = useRef(false);
  /** Null once the dialog has closed. */
  const latest = useRef<AlbumHost | null>(null);
  useLayoutEffect(() => {
    latest.current = host;
    return () => void (latest.current = null);
  });

  const attachment = files.find((file) => fileEditKey(file) === keyOnView) ?? files[0];
  if (!attachment) throw new Error("The media composer is open without files");

  function show(file: File) {
    setKeyOnView(fileEditKey(file));
    setError("");
  }

  async function run(fallback: string, work: () => Promise<unknown>): Promise<boolean> {
    if (running.current) return false;
    running.current = true;
    setWorking(true);
    setError("");
    try {
      await work();
      return true;
    } catch (failure) {
      setError(describeFailure(failure, fallback));
      return false;
    } finally {
      running.current = false;
      setWorking(false);
    }
  }

  /** Renders the pictures one after another, and hands them over unless the list has changed meanwhile. */
  async function renderAll(needsIt: (file: File) => boolean, handOver: "onChange" | "onSend", asFile?: boolean) {
    const rendered: File[] = [];
    for (const file of files) {
      try {
        rendered.push(needsIt(file) ? await renderMediaFile(file, asFile) : file);
      } catch (failure) {
        // Among a dozen photos, the sentence alone would not say which one it means.
        show(file);
        throw failure;
      }
    }
    const now = latest.current;
    const isWhole = handOver === "onSend" || now?.files.length === files.length;
    if (now && isWhole && files.every((file, index) => file === now.files[index])) await now[handOver](rendered);
  }

  async function applyPhotoEdit(photo: File, action: EditHistoryAction) {
    const before = editHistoryOf(photo);
    const history = mediaEditHistoryReducer(before, action);
    if (history === before) return;
    const rendered = await renderMediaFile(withFileEditMeta(photo, { history, recipe: history.present.recipe }), false);
    const now = latest.current;
    const held = now?.files.find((file) => fileEditKey(file) === fileEditKey(photo));
    if (!now || !held || editStateKey(editHistoryOf(held).present) !== editStateKey(before.present)) return;
    const edited = withFileEditMeta(rendered, { pendingAI: getFileEditMeta(held)?.pendingAI });
    now.onChange(now.files.map((file) => (file === held ? edited : file)));
  }

  function find(key: string) {
    return latest.current?.files.find((file) => fileEditKey(file) === key);
  }

  async function replaceForGood(held: File, replacement: File) {
    const now = latest.current;
    if (!now?.onPersistFiles) throw new Error("Локальное хранилище черновиков недоступно");
    const changed = now.files.map((file) => (file === held ? replacement : file));
    now.onChange(changed);
    await now.onPersistFiles(changed);
  }

  async function setPendingAi(key: string, pendingAI: PendingImageEdit | undefined) {
    const held = find(key);
    if (!held || JSON.stringify(getFileEditMeta(held)?.pendingAI) === JSON.stringify(pendingAI)) return;
    await replaceForGood(held, withFileEditMeta(held, { pendingAI }));
  }

  async function applyAiResult({ attachmentId, jobId, sourceRevision }: PendingImageEdit, result: File) {
    const held = find(attachmentId);
    if (!held || !jobId || editStateKey(editHistoryOf(held).present) !== sourceRevision) {
      throw new Error("Фото уже изменилось. Результат не применён.");
    }
    const meta = editMetaOf(held);
    const value = { sourceId: jobId, recipe: defaultEditRecipe };
    const applied = withFileEditMeta(setFileEditMeta(copyOfFile(result), meta), {
      history: mediaEditHistoryReducer(editHistoryOf(held), { type: "apply", value }),
      sources: { ...meta.sources, [jobId]: result },
      recipe: defaultEditRecipe,
      pendingAI: undefined,
      prepared: true,
    });
    await replaceForGood(held, applied);
  }

  return {
    find,
    setPendingAi,
    applyAiResult,
    attachment,
    working,
    error,
    show,
    move(file, index) {
      show(attachment);
      onChange(movedTo(files, file, index));
    },
    remove(file) {
      const rest = files.filter((other) => other !== file);
      const next = rest[files.indexOf(file)] ?? rest.at(-1);
      if (next) show(next);
      onChange(rest);
    },
    edit: (action) => run("Не удалось сохранить правки", () => applyPhotoEdit(attachment, action)),
    setAsFile: (asFile) => run("Не удалось подготовить фотографии", () => renderAll(isPhoto, "onChange", asFile)),
    send: () => run("Не удалось отправить", () => renderAll(needsRendering, "onSend")),
  };
}

function isPhoto(file: File): boolean {
  return getFileEditMeta(file) !== undefined;
}
