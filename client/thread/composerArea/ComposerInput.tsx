import { useEffect, useLayoutEffect, useMemo, useRef } from "react";
import { editorCode, loadEditorCode } from "../../composer/editorLoading.ts";
import { PlainComposer } from "../../composer/PlainComposer.tsx";
import { useViewer } from "../../conversations/display/viewer.ts";
import {
  composerContent,
  composerField,
  type ComposerFieldHandle,
  composerState,
} from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { mentionState } from "../../conversations/mentions/mentionState.ts";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { layout } from "../../frame/layout/layoutState.ts";

interface ComposerInputProps {
  placeholder: string;
  enabled: boolean;
  isGroup: boolean;
  canSubmit: boolean;
  onSubmit(): void;
}

/** The open chat's field: one editor for all chats, loaded anew from each one's draft. */
export function ComposerInput({ placeholder, enabled, isGroup, canSubmit, onSubmit }: ComposerInputProps) {
  const app = useApp();
  const { drafts, mentions, status } = app.do;
  const conversationId = useSlice(composerState, (state) => state.composerDraftConversationId);
  const syncKey = useSlice(composerState, (state) => state.composerSyncKey);
  const isEditing = useSlice(composerState, (state) => state.composerEditingMessageId !== "");
  const isReplying = useSlice(composerState, (state) => state.composerReplyTarget !== null);
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  const { RichComposer } = useSlice(editorCode, (state) => state);
  const search = useMentionSearch();
  const field = useComposerField(conversationId, enabled && !isPhone);

  useEffect(() => void loadEditorCode(app), [app, syncKey]);

  const Field = RichComposer ?? PlainComposer;
  const { snapshot } = app.resource(composerContent);
  return (
    <Field
      ref={field}
      value={snapshot.body}
      mentions={snapshot.mentions}
      documentKey={conversationId}
      composerSyncKey={syncKey}
      pasteContextKey={conversationId}
      placeholder={placeholder}
      disabled={!enabled}
      canSubmit={canSubmit}
      // Escape takes a reply back as it does an edit.
      canCancelEdit={isEditing || isReplying}
      canRequestEditLast={!isEditing && !isReplying}
      mentionEnabled={isGroup}
      {...search}
      onChange={drafts.applyComposerSnapshot}
      onSubmit={onSubmit}
      onCancelEdit={isEditing ? drafts.cancelMessageEdit : drafts.clearReplyTarget}
      onRequestEditLast={drafts.editLastMessage}
      onPasteFilesError={status.setErrorText}
      onMentionQueryChange={mentions.searchMentionCandidates}
      onLoadMoreMentionCandidates={mentions.loadMoreMentionCandidates}
      onRetryMentionCandidates={mentions.retryMentionCandidates}
    />
  );
}

/** Gives the field to the handlers, and the focus to the field: in every opened chat, and when the editor takes over. */
function useComposerField(conversationId: string, takesFocus: boolean) {
  const app = useApp();
  const hasEditor = useSlice(editorCode, (state) => state.RichComposer !== null);
  // Also counts a click on the chat that is open already.
  const opening = useSlice(openConversation, (state) => state.openWindow.generation);
  const field = useRef<ComposerFieldHandle>(null);
  const plainFieldHadFocus = useRef(false);

  useLayoutEffect(() => {
    const shared = app.resource(composerField);
    shared.current = {
      focus: (mode) => field.current?.focus(mode),
      appendQuote: (text) => field.current?.appendQuote(text),
    };
    return () => {
      shared.current = null;
    };
  }, [app]);

  useEffect(() => {
    if (takesFocus && conversationId) field.current?.focus();
  }, [conversationId, opening, takesFocus]);

  // A store's listeners run before React redraws, while the plain field is still in the page.
  useEffect(
    () =>
      app.slice(editorCode).store.subscribe(() => {
        plainFieldHadFocus.current = document.activeElement?.matches(".composerPlainInput") ?? false;
      }),
    [app],
  );
  useLayoutEffect(() => {
    if (hasEditor && plainFieldHadFocus.current) field.current?.focus("end");
  }, [hasEditor]);

  return (handle: ComposerFieldHandle | null) => {
    field.current = handle;
  };
}

function useMentionSearch() {
  const viewer = useViewer();
  const search = useSlice(mentionState, (state) => state);
  const mentionCandidates = useMemo(
    () =>
      search.mentionCandidates
        .filter((member) => member.user_id !== viewer.userId)
        .map((member) => ({ ...member, avatar_url: userAvatarSrc(member, viewer) })),
    [search.mentionCandidates, viewer],
  );
  return {
    mentionCandidates,
    mentionCandidatesLoading: search.mentionCandidatesLoading,
    mentionCandidatesLoadingMore: search.mentionCandidatesLoadingMore,
    mentionCandidatesHasMore: search.mentionCandidatesCursor !== "",
    mentionCandidatesError: search.mentionCandidatesError,
  };
}
