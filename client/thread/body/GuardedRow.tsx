import { memo } from "react";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { classNames } from "../../look/classNames.ts";
import type { RowSetting } from "../message/messageContent.ts";
import { MessageRow } from "../message/MessageRow.tsx";
import type { ShownRow } from "../timeline/Timeline.ts";

/** A message that cannot be drawn fails alone, and is tried again when it changes. */
export const GuardedRow = memo(function GuardedRow({ shown, setting }: { shown: ShownRow; setting: RowSetting }) {
  const { message, isOwn } = shown.row;
  // It is still a row: it can be scrolled to and counted as read, and its menu deletes it.
  const failure = () => (
    <div
      className={classNames("messageRow messageRow-groupStart", isOwn && "messageRow-own")}
      data-message-id={message.id}
      data-message-time={message.created_at}
    >
      <div className={classNames("bubble bubble-single", isOwn && "bubble-own")}>
        <em>Не удалось показать сообщение</em>
      </div>
    </div>
  );
  return (
    <FailureBoundary resetKey={message} failure={failure}>
      <MessageRow shown={shown} setting={setting} />
    </FailureBoundary>
  );
});
