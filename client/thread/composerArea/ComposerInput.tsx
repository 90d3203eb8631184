import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { editorCode, loadEditorCode } from "../../composer/editorLoading.ts";
import { PlainComposer } from "../../composer/PlainComposer.tsx";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { composerField, composerState, composerText } from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { mentionState } from "../../conversations/mentions/mentionState.ts";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { isTouchedPhone } from "../../frame/layout/layoutState.ts";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { typedCommand } from "../bots/botMessages.ts";
import type { ComposerFacts } from "./composerFacts.ts";
import { composerView } from "./composerView.ts";
import { attachFiles } from "./files/attachFiles.ts";

interface ComposerInputProps {
  facts: ComposerFacts;
  placeholder: string;
  /** In the media composer, whose own keys and focus come first. */
  isCaption?: boolean;
  /** A slash offers their commands. */
  hasBots?: boolean;
  onSubmit(): void;
}

const BotCommandMenu = lazyMenu(async () => (await import("../bots/botViews.ts")).BotCommandMenu);
const NOBODY = mentionState.initial();

/** The open chat's field: one editor for all chats, loaded anew from each one's draft. */
export function ComposerInput({ facts, placeholder, isCaption, hasBots, onSubmit }: ComposerInputProps) {
  const app = useApp();
  const { drafts, forwarding, mentions } = app.do;
  const { conversationId, enabled, mode, isRecording } = facts;
  const draft = useSlice(composerState, (state) => state);
  const { composerSyncKey: syncKey } = draft;
  const awaitsOther = useSlice(openConversation, ({ awaitedOpening }) => awaitedOpening !== null);
  const hasCargo = draft.composerFiles.length > 0 || draft.composerSticker !== null;
  const isReplying = draft.composerReplyTarget !== null;
  const { RichComposer } = useSlice(editorCode, (state) => state);
  const search = useMentionSearch();
  // Only typing opens the menu, and a text that is loaded over what was typed closes it.
  const [command, setCommand] = useState("");
  useComposerFocus(conversationId, enabled && !isTouchedPhone() && !isCaption && !isRecording);

  useEffect(() => void loadEditorCode(app), [app, syncKey]);

  function takeBack() {
    if (mode === "compose") drafts.clearReplyTarget();
    else if (mode === "forward" && !draft.composerHasText) void forwarding.cancelPendingForward(conversationId);
    else drafts.setDraftsAside();
  }

  const Field = RichComposer ?? PlainComposer;
  const snapshot = composerText(app);
  const showsCommands = hasBots && command && command === typedCommand(snapshot.body);
  return (
    <>
      <Field
        ref={app.resource(composerField).take}
        value={snapshot.body}
        mentions={snapshot.mentions}
        documentKey={conversationId}
        composerSyncKey={syncKey}
        pasteContextKey={conversationId}
        placeholder={placeholder}
        disabled={!enabled || awaitsOther}
        // Also while there is nothing to send: Enter in an empty field must not start a blank line.
        canSubmit={enabled}
        // Escape takes a reply and a forward back as it does an edit.
        canCancelEdit={mode !== "compose" || isReplying}
        canRequestEditLast={mode === "compose" && !isReplying && !hasCargo}
        mentionEnabled={facts.conversation?.type === "group"}
        {...search}
        onChange={(changed) => {
          // The field is about to take another text: views hear of server events a moment late.
          if (app.slice(composerState).get().composerSyncKey !== syncKey) return;
          drafts.applyComposerSnapshot(changed);
          const typed = typedCommand(changed.body);
          // React would draw the field again for a state that stays.
          if (typed !== command) setCommand(typed);
        }}
        onSubmit={onSubmit}
        onCancelEdit={takeBack}
        onRequestEditLast={drafts.editLastMessage}
        onPasteFiles={(files) => attachFiles(app, files, conversationId, mode)}
        onPasteFilesError={(composerProblem) => app.slice(composerView).set({ composerProblem })}
        onLoadMoreMentionCandidates={mentions.loadMoreMentionCandidates}
        onRetryMentionCandidates={mentions.retryMentionCandidates}
      />
      {showsCommands && <BotCommandMenu facts={facts} prefix={command} onClose={() => setCommand("")} />}
    </>
  );
}

/** The field takes the focus in every opened chat, after a recording, and when the editor takes over. */
function useComposerFocus(conversationId: string, takesFocus: boolean) {
  const app = useApp();
  const hasEditor = useSlice(editorCode, (state) => state.RichComposer !== null);
  // Also counts a click on the chat that is open already.
  const opening = useSlice(openConversation, (state) => state.openWindow.generation);
  const field = app.resource(composerField);
  const plainFieldHadFocus = useRef(false);

  useEffect(() => {
    if (takesFocus && conversationId && !app.slice(threadModes).get().threadSearchOpen) field.current?.focus();
  }, [app, field, conversationId, opening, takesFocus]);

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
  }, [field, hasEditor]);
}

function useMentionSearch() {
  const { searchMentionCandidates } = useApp().do.mentions;
  const me = useUserFacts();
  const [isMentioning, setMentioning] = useState(false);
  // A group's members come when it has just been opened, and would have the field drawn again for nobody.
  const search = useSlice(mentionState, (state) => (isMentioning ? state : NOBODY));
  const mentionCandidates = useMemo(
    () =>
      search.mentionCandidates
        .filter((member) => member.user_id !== me.userId)
        .map((member) => ({ ...member, avatar_url: userAvatarSrc(member, me) })),
    [search.mentionCandidates, me],
  );
  return {
    ...search,
    mentionCandidates,
    mentionMembersPending: search.mentionCandidatesLoading && search.knownMembers.size === 0,
    mentionCandidatesHasMore: search.mentionCandidatesCursor !== "",
    onMentionQueryChange(query: string | null) {
      setMentioning(query !== null);
      searchMentionCandidates(query);
    },
  };
}
