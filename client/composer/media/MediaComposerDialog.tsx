import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import { isImageFile, isSentAsFile } from "../../core/media/attachedFiles.ts";
import { editHistoryOf, hasEdits, isRecipeEdited } from "../../core/media/editHistory.ts";
import { defaultEditRecipe, type ImageEditRecipe } from "../../core/media/editRecipe.ts";
import { fileEditKey, getFileEditMeta } from "../../core/media/fileEditMeta.ts";
import { shownEditOf } from "../../core/media/mediaImage.ts";
import { useAskBeforeUnload } from "../../frame/forms/useAskBeforeUnload.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { Segments } from "../../look/controls/Segments.tsx";
import { ArrowLeftGlyph, CloseGlyph, DocumentGlyph, PencilGlyph, ReplyGlyph } from "../../look/icons/glyphs.ts";
import { Modal } from "../../look/overlays/Modal.tsx";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { Badge } from "../../look/status/Badge.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { AiContext } from "../ai/aiContext.ts";
import { AiPhotoActions, AiPhotoEditPanel } from "../ai/photo/AiPhotoEditPanel.tsx";
import { usePhotoAi } from "../ai/photo/usePhotoAi.ts";
import { PhotoToolbar } from "../photoEditor/PhotoToolbar.tsx";
import { PhotoWindow } from "../photoEditor/PhotoWindow.tsx";
import { ToolPanel, toolTitles } from "../photoEditor/ToolPanel.tsx";
import { usePhotoTools } from "../photoEditor/usePhotoTools.ts";
import { AlbumMenu } from "./AlbumMenu.tsx";
import { composerFileSizeText } from "./albumRules.ts";
import { AlbumStrip } from "./AlbumStrip.tsx";
import { attachmentName } from "./attachmentName.ts";
import { type AlbumHost, useAlbum } from "./useAlbum.ts";
import { useDecodedImage } from "./useDecodedImage.ts";
import "./MediaComposerDialog.css";

/** What the attachments of a draft have, and the one picture of a sent message has not. */
interface DraftHost {
  caption(submit: () => void): ReactNode;
  /** A letter comes while the focus is on no field: the caption should have it. */
  onTyping(): void;
  reply?: string;
  /** The host's own parts for files that arrive: a drop zone, and word of those it refused. */
  intake: ReactNode;
  onAdd(): void;
  onDiscard(): void;
  /** The user has sent it, and the caption is as it is meant. The photos still have to be made ready. */
  onPreparing(): void;
}

interface MediaComposerDialogProps extends AlbumHost {
  title: string;
  draft?: DraftHost;
  /** Closing would lose edits that were applied here. */
  hasUnkeptEdits?: boolean;
  /** With it, photos can be edited by the AI. It stays the same while the dialog is open. */
  aiContext?: AiContext;
  onClose(): void;
}

const DELIVERY_MODES = [
  { value: "photo", label: "Фото", name: "Фотографии" },
  { value: "file", label: "Оригиналы", name: "Оригинальные файлы" },
];
const FIELDS = "input:not([type=radio], [type=range]), textarea, select, [contenteditable], .menu";
const CONTROLS = "button, input, textarea, select, summary, a, [contenteditable]";
const COMPOSING_KEY_CODE = 229;

/** Attachments before they are sent. It owns no draft: every change of the list goes back to the host. */
export function MediaComposerDialog(props: MediaComposerDialogProps) {
  const { title, draft, hasUnkeptEdits = false, aiContext, onClose, ...host } = props;
  const { files } = host;
  const album = useAlbum(host);
  const { attachment, working } = album;
  const ai = usePhotoAi(aiContext, album);
  const { source, recipe } = ai.preview ? { source: ai.preview, recipe: defaultEditRecipe } : shownEditOf(attachment);
  const decoded = useDecodedImage(source);
  const { picture } = decoded;
  const tools = usePhotoTools(source);
  const { work } = tools;
  const focus = useKeptFocus(working);
  const isUnfinished = tools.isTouched || hasUnkeptEdits;
  useAskBeforeUnload(isUnfinished);

  const history = editHistoryOf(attachment);
  const asFile = isSentAsFile(attachment);
  const editable = Boolean(picture?.editable && getFileEditMeta(attachment)) && !asFile;
  const awaitingAi = files.find((file) => getFileEditMeta(file)?.pendingAI);
  const canSend = !working && !awaitingAi && !ai.isOpen && (editable || Boolean(draft));
  // An original is sent unread, so it does not matter that it cannot be shown.
  const error = album.error || (asFile ? "" : decoded.error);
  const kind = files.every(isImageFile) ? "фото" : "вложения";
  const heading = work ? toolTitles[work.tool] : draft ? `Отправить ${kind}` : "Изменить фото";

  function send() {
    if (!canSend || work) return;
    draft?.onPreparing();
    void album.send();
  }

  async function dismiss() {
    if (!working && (!isUnfinished || (await askToLeave()))) onClose();
  }

  async function apply(changed: ImageEditRecipe) {
    if (await album.edit({ type: "apply", value: { ...history.present, recipe: changed } })) tools.close();
  }

  function handleKey(event: KeyboardEvent) {
    const { key, target, currentTarget, nativeEvent } = event;
    const isLetter = key.length === 1 && key !== " " && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (isLetter && !ai.isOpen && !(target as Element).closest(FIELDS)) {
      // The text on the photo goes on after it was moved or got another colour.
      if (work) currentTarget.querySelector("textarea")?.focus();
      else draft?.onTyping();
    }
    if ((key !== "Enter" && key !== "Escape") || !(target instanceof Element) || target.closest(".menu")) return;
    if (nativeEvent.isComposing || nativeEvent.keyCode === COMPOSING_KEY_CODE) return event.stopPropagation();
    const isBareEnter = !event.shiftKey && !event.altKey && draft && !work && !target.closest(CONTROLS);
    if (key === "Enter" && !event.repeat && !event.ctrlKey && !event.metaKey && !isBareEnter) return;
    event.preventDefault();
    event.stopPropagation();
    if (key === "Escape") void dismiss();
    else if (!event.repeat) send();
  }

  return (
    <Modal
      className="mediaComposer"
      aria-label={heading}
      tabIndex={-1}
      onKeyDownCapture={handleKey}
      onDismiss={() => void dismiss()}
      {...focus}
    >
      <header>
        {work && (
          <IconButton
            icon={ArrowLeftGlyph}
            label="Вернуться к фотографиям"
            title="Отменить текущую правку"
            disabled={working}
            onClick={tools.close}
          />
        )}
        <div className="mediaComposerTitle">
          {work || !draft ? (
            <h2>{heading}</h2>
          ) : (
            <h2>
              <span className="mediaComposerVerb">Отправить</span> <span className="mediaComposerKind">{kind}</span>
              <Badge variant="muted">{files.length}</Badge>
            </h2>
          )}
          {!work && <p>{title}</p>}
        </div>
        {draft && !work && (
          <Segments
            label="Способ отправки изображений"
            options={DELIVERY_MODES}
            value={files.some(isSentAsFile) ? "file" : "photo"}
            busy={working}
            onChange={(mode) => void album.setAsFile(mode === "file")}
          />
        )}
        {!work && (
          <AlbumMenu
            files={files}
            album={album}
            locked={working}
            onReset={editable && isRecipeEdited(recipe) ? () => void apply(defaultEditRecipe) : undefined}
            onDiscard={draft?.onDiscard}
          />
        )}
        <IconButton
          icon={CloseGlyph}
          disabled={working}
          {...(work
            ? { label: "Отменить текущую правку", onClick: tools.close }
            : draft
              ? { label: "Закрыть и сохранить черновик", title: "Закрыть · черновик сохранится", onClick: onClose }
              : { label: "Отменить изменения фото", onClick: onClose })}
        />
      </header>

      <PhotoWindow
        key={fileEditKey(attachment)}
        picture={picture}
        recipe={recipe}
        tools={tools}
        locked={working}
        heading={
          <>
            <b>
              {files.indexOf(attachment) + 1} / {files.length}
            </b>
            <span>{attachmentName(attachment)}</span>
            {!asFile && hasEdits(attachment) && (
              <Chip variant="accent" icon={PencilGlyph}>
                Изменено
              </Chip>
            )}
          </>
        }
      >
        {isImageFile(source) && !decoded.error ? (
          <p className="mediaWaiting" role="status">
            <Spinner />
            Готовим превью…
          </p>
        ) : (
          <FileCard file={source} isSendable={!error} />
        )}
      </PhotoWindow>
      {error && <Banner variant="danger">{error}</Banner>}
      {draft?.intake}
      {ai.isOpen && <AiPhotoEditPanel ai={ai} editable={editable && !working} />}

      {work && picture ? (
        <ToolPanel work={work} tools={tools} picture={picture} locked={working} onApply={apply} />
      ) : (
        <>
          <DeliveryHint files={files} isUnchangeable={picture?.editable === false} />
          {awaitingAi && !ai.isOpen && (
            <p className="mediaNote">
              <strong>{attachmentName(awaitingAi)}</strong>: перед отправкой примените или отбросьте результат ИИ.
            </p>
          )}
          <div className="mediaControls">
            {draft && <AlbumStrip files={files} album={album} locked={working} onAdd={draft.onAdd} />}
            {ai.isOpen ? (
              <AiPhotoActions ai={ai} editable={editable && !working} />
            ) : (
              <PhotoToolbar
                history={history}
                disabled={!editable || working}
                onTool={(tool) => tools.start(tool, recipe)}
                onEdit={album.edit}
                onAi={ai.isAvailable ? () => ai.choose({ isOpen: true }) : undefined}
              />
            )}
          </div>
          {draft?.reply && (
            <p className="mediaNote mediaReply">
              <ReplyGlyph size="small" />
              <span>{draft.reply}</span>
            </p>
          )}
          {draft ? (
            // The focus rests here where the caption does not take it: a blank must not send a bare photo.
            <footer className="mediaCaption" role="group" aria-label="Подпись к альбому" tabIndex={-1} data-autofocus>
              {draft.caption(send)}
              <Button
                variant="speak"
                aria-label={working ? "Подготовка…" : `Отправить · ${files.length}`}
                title="Отправить · Enter"
                aria-keyshortcuts="Enter Control+Enter Meta+Enter"
                busy={working}
                disabled={!canSend}
                onClick={send}
              >
                {working ? "Подготовка…" : "Отправить"}
                {!working && files.length > 1 && <Badge>{files.length}</Badge>}
              </Button>
            </footer>
          ) : (
            <footer className="toolFooter">
              <p>Изменения применятся после сохранения сообщения.</p>
              <Button variant="quiet" disabled={working} onClick={onClose}>
                Отмена
              </Button>
              <Button variant="primary" disabled={!canSend} onClick={send}>
                Готово
              </Button>
            </footer>
          )}
        </>
      )}
    </Modal>
  );
}

/** A control that is disabled or taken away drops the focus, and the dialog's keys would go deaf with it. */
function useKeptFocus(working: boolean) {
  const ref = useRef<HTMLDialogElement>(null);
  const lastFocused = useRef<HTMLElement>(null);
  const isParked = useRef(false);
  useLayoutEffect(() => {
    const dialog = ref.current;
    const focused = document.activeElement;
    const isParkedHere = isParked.current && focused === dialog;
    if (!dialog || (focused !== document.body && !focused?.matches(":disabled") && !isParkedHere)) return;
    const last = lastFocused.current;
    isParked.current = working;
    (!working && last?.isConnected && !last.matches(":disabled") ? last : dialog).focus({ preventScroll: true });
  });
  const onFocus = ({ target }: { target: HTMLElement }) => {
    if (target !== ref.current) lastFocused.current = target;
  };
  return { ref, onFocus };
}

function askToLeave(): Promise<boolean> {
  return askToConfirm({
    title: "Закрыть без сохранения?",
    text: "Последние правки фото ещё не применены.",
    confirmLabel: "Не сохранять",
    danger: true,
  });
}

function FileCard({ file, isSendable }: { file: File; isSendable: boolean }) {
  return (
    <div className="card mediaFile">
      <DocumentGlyph />
      <strong>{file.name}</strong>
      <p>
        {composerFileSizeText(file.size)}
        {isSendable && " · Файл будет отправлен вместе с подписью"}
      </p>
    </div>
  );
}

function DeliveryHint({ files, isUnchangeable }: { files: readonly File[]; isUnchangeable: boolean }) {
  if (files.some(isSentAsFile)) {
    return (
      <p className="mediaNote">
        Оригиналы без сжатия.
        {files.some(hasEdits) && (
          <>
            {" "}
            <strong>Правки не включены</strong> — они сохранятся в режиме «Фото».
          </>
        )}
      </p>
    );
  }
  return (
    isUnchangeable && (
      <p className="mediaNote">Анимация или этот формат отправится без изменений. Редактирование недоступно.</p>
    )
  );
}
