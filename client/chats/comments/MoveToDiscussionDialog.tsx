import { useCallback, useState } from "react";
import { formatDateTime } from "../../core/dates/shortDateRules.ts";
import { apiListDiscussionMoveTargets } from "../../core/endpoints/discussions.ts";
import { messagePlainText } from "../../core/messageText/messagePreviewRules.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField } from "../../look/controls/Field.tsx";
import { ActionDialog } from "../../look/overlays/ActionDialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { Message } from "../../records/message.ts";
import { useApp } from "../../runtime/context.ts";
import { useServerData } from "../../session/useServerData.ts";
import { moveMessagesToDiscussion } from "./moveMessagesToDiscussion.ts";

interface MoveToDiscussionDialogProps {
  conversationId: string;
  messageIds: readonly string[];
  onClose(): void;
}

const EXCERPT_LENGTH = 160;

export function MoveToDiscussionDialog({ conversationId, messageIds, onClose }: MoveToDiscussionDialogProps) {
  const app = useApp();
  const [requestId] = useState(newClientRequestId);
  const read = useCallback(
    (token: string) => apiListDiscussionMoveTargets(token, conversationId, messageIds),
    [conversationId, messageIds],
  );
  const { data: posts, error: readingError } = useServerData(read, "Не удалось загрузить публикации.");
  const [chosenId, setChosenId] = useState("");
  const { saving, error, run } = useFormRequest("Не удалось сохранить изменения.");
  const postId = chosenId || posts?.[0]?.id;
  const failure = error || readingError;

  function confirm() {
    if (!postId) return;
    void run(() => moveMessagesToDiscussion(app, { conversationId, messageIds, postId, requestId }).then(onClose));
  }

  return (
    <ActionDialog
      title="Перенести в обсуждение"
      busy={saving}
      onClose={onClose}
      actions={
        <Button variant="primary" busy={saving} disabled={!postId} onClick={confirm}>
          {saving ? "Сохранение…" : "Перенести"}
        </Button>
      }
    >
      {failure && <Banner variant="danger">{failure}</Banner>}
      <p>
        Сообщения исчезнут из канала и станут комментариями к выбранной публикации. Авторы, время и вложения сохранятся.
      </p>
      {!posts && !readingError && <p role="status">Загрузка публикаций…</p>}
      {posts && !postId && !failure && <p role="status">Перед выбранными сообщениями нет подходящих публикаций.</p>}
      {postId && (
        <SelectField
          label="Публикация — одна из 10 предыдущих"
          aria-label="Публикация для обсуждения"
          value={postId}
          disabled={saving}
          onChange={(event) => setChosenId(event.target.value)}
        >
          {posts?.map((post) => (
            <option key={post.id} value={post.id}>
              {targetLabel(post)}
            </option>
          ))}
        </SelectField>
      )}
    </ActionDialog>
  );
}

function targetLabel(post: Message): string {
  const time = formatDateTime(post.created_at, { dateStyle: "short", timeStyle: "short" });
  return [time, messagePlainText(post).slice(0, EXCERPT_LENGTH) || "Публикация"].filter(Boolean).join(" · ");
}
