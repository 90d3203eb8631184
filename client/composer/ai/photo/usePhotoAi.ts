import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { editHistoryOf, editStateKey } from "../../../core/media/editHistory.ts";
import { fileEditKey, getFileEditMeta } from "../../../core/media/fileEditMeta.ts";
import { renderMediaFile } from "../../../core/media/mediaImage.ts";
import type { Album } from "../../media/useAlbum.ts";
import type { AiContext } from "../aiContext.ts";
import { ImageJob, type ImageJobState } from "../jobs/ImageJob.ts";

interface Choices {
  isOpen: boolean;
  showsResult: boolean;
  /** Until the user types or chooses, those of the job. */
  prompt?: string;
  spaceId?: string;
}

export interface PhotoAi extends ImageJobState, Required<Choices> {
  isAvailable: boolean;
  /** The photo was edited by hand after the job had started. */
  isStale: boolean;
  /** What the stage shows in place of the attachment. */
  preview: File | undefined;
  choose(choices: Partial<Choices>): void;
  start(): void;
  refresh(): void;
  apply(): void;
  discard(): void;
}

const CLOSED: Choices = { isOpen: false, showsResult: true };

/** The AI tool of the photo on view. It follows that photo's job whether the tool is open or not. */
export function usePhotoAi(context: AiContext | undefined, album: Album): PhotoAi {
  const { attachment } = album;
  const key = fileEditKey(attachment);
  const [tool, setTool] = useState(() => newTool(context, album));
  if (tool.key !== key) setTool(newTool(context, album));
  const { job, choices } = tool;
  const isOffered = context !== undefined && getFileEditMeta(attachment) !== undefined;
  useEffect(() => (isOffered ? job.watch() : undefined), [job, isOffered]);

  const state = useStore(job.view);
  const { capabilities, operation } = state;
  const sourceRevision = revisionOf(attachment);
  const isStale = operation !== undefined && operation.pending.sourceRevision !== sourceRevision;
  const prompt = choices.prompt ?? operation?.pending.prompt ?? "";
  const spaceId = capabilities?.owning_space_id ?? choices.spaceId ?? operation?.pending.billingSpaceId ?? "";
  const compared = operation?.result && (choices.showsResult ? operation.result : operation.before);

  function choose(changes: Partial<Choices>) {
    setTool((held) => (held.job === job ? { ...held, choices: { ...held.choices, ...changes } } : held));
  }

  async function before() {
    const rendered = await renderMediaFile(attachment, false);
    const held = album.find(key);
    return held !== undefined && revisionOf(held) === sourceRevision && rendered;
  }

  async function leave(handOver: () => Promise<void>) {
    if (!operation || (await job.finish(handOver))) choose(CLOSED);
  }

  return {
    ...state,
    ...choices,
    prompt,
    spaceId,
    isStale,
    isAvailable: Boolean(capabilities?.enabled || operation),
    preview: choices.isOpen ? compared : undefined,
    choose,
    refresh: () => job.refresh(),
    start() {
      choose({ prompt, spaceId, showsResult: true });
      void job.start({ prompt, billingSpaceId: spaceId, sourceRevision, before });
    },
    apply() {
      const { result, pending } = operation ?? {};
      if (result && pending) void leave(() => album.applyAiResult(pending, result));
    },
    discard: () => void leave(() => album.setPendingAi(key, undefined)),
  };
}

function newTool(context: AiContext | undefined, { attachment, find, setPendingAi }: Album) {
  const key = fileEditKey(attachment);
  const { accountId = "", conversationId = "", messageId, login = () => null } = context ?? {};
  const job = new ImageJob(
    { accountId, conversationId, messageId, attachmentId: key },
    {
      login,
      photo: {
        pending: () => getFileEditMeta(find(key) ?? attachment)?.pendingAI,
        setPending: (pending) => setPendingAi(key, pending),
      },
    },
  );
  return { key, job, choices: CLOSED };
}

function revisionOf(photo: File): string {
  return editStateKey(editHistoryOf(photo).present);
}
