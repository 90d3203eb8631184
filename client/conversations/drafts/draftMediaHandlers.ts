import { MEDIA_COMPOSER_ENABLED } from "../../core/config/buildSettings.ts";
import { appendUniqueFiles } from "../../core/media/attachedFiles.ts";
import { withFileEditMeta } from "../../core/media/editHistory.ts";
import { fetchAttachmentAsFile } from "../../core/media/fetchAttachmentAsFile.ts";
import { ensureFileEditMeta, fileEditKey, getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import { EMPTY_SNAPSHOT } from "../../core/messageText/composerSnapshot.ts";
import type { Sticker } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { canPublishInConversation } from "../display/conversationTexts.ts";
import { findConversation } from "../list/conversationList.ts";
import { BLANK_DRAFT } from "./composerDraft.ts";
import { composerField, composerMode, composerState, writableConversationId } from "./composerState.ts";
import { draftStore } from "./draftStore.ts";

/** The files of the open chat's draft. A `key` is a file's `fileEditKey`, or "existing:" and a kept attachment's id. */
export interface DraftMediaHandlers {
  /** They join that chat's draft even if the user has gone on to another meanwhile, or to an edit. */
  addComposerAttachments(files: readonly File[], conversationId: string): Promise<void>;
  removeComposerAttachment(key: string): Promise<void>;
  /** Resolves once the draft with these files is on the device; rejects with a text for the user. */
  persistDraftMedia(files: readonly File[], conversationId: string): Promise<void>;
  /** A picture of the edited message is downloaded first. Nothing when the user has moved on meanwhile. */
  loadDraftImage(key: string): Promise<File | undefined>;
  replaceDraftImage(key: string, file: File): Promise<void>;
  /** The sticker takes the place of the text, and gives way to the next one. */
  setStickerDraft(sticker: Sticker): Promise<void>;
  clearStickerDraft(): Promise<void>;
  /** A drafted post takes the place of the text; rejects with a text for the user. */
  applyComposerPost(text: string, cover: File | undefined, conversationId: string): Promise<void>;
}

export function createDraftMediaHandlers(app: AppRuntime): DraftMediaHandlers {
  const composer = app.slice(composerState);
  const { drafts } = app.do;
  const findFile = (key: string) => composer.get().composerFiles.find((file) => fileEditKey(file) === key);
  const findKept = (key: string) =>
    composer.get().composerExistingAttachments.find(({ id }) => `existing:${id}` === key);

  /** Takes an attachment off the message being edited. */
  function removeKept(attachmentId: string) {
    const { mode, removedAttachmentIds: removed = [] } = drafts.composerDraftSnapshot() ?? {};
    if (mode !== "edit" || removed.includes(attachmentId)) return;
    drafts.changeDraft({ removedAttachmentIds: [...removed, attachmentId] });
  }

  return {
    async addComposerAttachments(files, conversationId) {
      if (!conversationId || !currentLogin(app)) return;
      const held = app.resource(draftStore).getConversation(conversationId) ?? BLANK_DRAFT;
      const attachments = appendUniqueFiles(held.attachments, files.map(editable));
      void drafts.replaceDraft(conversationId, { ...held, attachments, failedRequestId: undefined });
    },

    async removeComposerAttachment(key) {
      const kept = findKept(key);
      if (kept) removeKept(kept.id);
      else drafts.setComposerFiles(composer.get().composerFiles.filter((file) => fileEditKey(file) !== key));
    },

    async persistDraftMedia(files, conversationId) {
      const login = currentLogin(app);
      if (!login || conversationId !== writableConversationId(app) || composerMode(app) === "forward") {
        throw new Error("Хранилище черновика недоступно");
      }
      drafts.setComposerFiles(files);
      await drafts.saveComposerDraftNow();
      if (composer.get().draftStorageError) {
        throw new Error("Не удалось сохранить фото на устройстве. Освободите место и повторите.");
      }
      if (!login.isCurrent() || conversationId !== writableConversationId(app)) {
        throw new Error("Чат изменился. Результат сохранён в исходном черновике.");
      }
    },

    async loadDraftImage(key) {
      const login = currentLogin(app);
      const kept = findKept(key);
      if (!login || kept?.kind !== "image") return findFile(key);
      const file = await fetchAttachmentAsFile(kept, login.accessToken);
      if (!login.isCurrent() || !findKept(key)) return undefined;
      return withFileEditMeta(file, { id: `sent:${kept.id}`, prepared: true, replacesAttachmentId: kept.id });
    },

    async replaceDraftImage(key, file) {
      const replacedBy = (other: File) => getFileEditMeta(other)?.replacesAttachmentId;
      const replacesAttachmentId = findKept(key)?.id ?? replacedBy(findFile(key) ?? file);
      if (!replacesAttachmentId || composerMode(app) !== "edit") return;
      const others = composer.get().composerFiles.filter((other) => replacedBy(other) !== replacesAttachmentId);
      drafts.setComposerFiles([...others, withFileEditMeta(file, { replacesAttachmentId })]);
      removeKept(replacesAttachmentId);
    },

    async setStickerDraft(sticker) {
      if (composerMode(app) === "compose") drafts.changeDraft({ ...EMPTY_SNAPSHOT, sticker });
    },

    async clearStickerDraft() {
      drafts.changeDraft({ sticker: undefined });
    },

    async applyComposerPost(text, cover, conversationId) {
      const login = currentLogin(app);
      const isOpen = () => conversationId === writableConversationId(app);
      const mayPost = isOpen() && canPublishInConversation(findConversation(app, conversationId));
      if (!login || !mayPost || composerMode(app) === "edit") throw new Error("Чат или права на отправку изменились.");
      if (composerMode(app) !== "compose") throw new Error("Черновик сейчас недоступен.");

      if (cover) drafts.setComposerFiles(appendUniqueFiles(composer.get().composerFiles, [editable(cover)]));
      // Through the field where there is one, so that it can be undone.
      const field = app.resource(composerField).current;
      if (field) field.replaceContent({ body: text, mentions: [] });
      else drafts.setComposerText(text);
      await drafts.saveComposerDraftNow();
      if (composer.get().draftStorageError) {
        throw new Error("Не удалось сохранить пост на устройстве. Освободите место и повторите.");
      }
      if (!login.isCurrent() || !isOpen()) throw new Error("Чат изменился. Пост сохранён в черновике исходного чата.");
    },
  };
}

/** A picture gets its edit record. Without an editor it goes as it is. */
function editable(file: File): File {
  return MEDIA_COMPOSER_ENABLED && file.type.startsWith("image/") ? ensureFileEditMeta(file) : file;
}
