import type { ComponentType } from "react";
import type { ConversationSummary } from "../records/conversation.ts";
import { useApp } from "../runtime/context.ts";
import { ThreadSubjectContext, useThreadInput } from "./threadInputs.ts";

type Place = "header" | "aboveHistory";

/** What a feature above adds to the chats that it knows more about. */
export interface ThreadPart {
  /** Beside the chat's title, or between the header and the messages. */
  readonly place: Place;
  /** Asked for every open chat, so it costs next to nothing. */
  shows(chat: ConversationSummary): boolean;
  /** A `lazyView` that fails alone. */
  readonly View: ComponentType<{ chat: ConversationSummary }>;
}

declare module "../runtime/runtime.ts" {
  interface Feature {
    readonly threadParts?: readonly ThreadPart[];
  }
}

export function ThreadParts({ place }: { place: Place }) {
  const { features } = useApp();
  const { activeConversation: chat } = useThreadInput(ThreadSubjectContext);
  return features.map(({ threadParts }) =>
    threadParts?.map(
      (part, index) => chat && part.place === place && part.shows(chat) && <part.View key={index} chat={chat} />,
    ),
  );
}
