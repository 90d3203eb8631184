import { useState, type FormEvent } from "react";
import { useConversation } from "../../conversations/list/listViews.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Checkbox } from "../../look/controls/Choice.tsx";
import { SelectField } from "../../look/controls/Field.tsx";
import { CheckGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import type { ConversationSummary } from "../../records/conversation.ts";
import { useApp } from "../../runtime/context.ts";
import { EditPane } from "../details/EditPane.tsx";
import { saveChannelSettings, type ChannelSettings } from "./saveChannelSettings.ts";
import "./ChannelSettingsPage.css";

export function ChannelSettingsPage({ panel }: { panel: DetailsPanel<"comment-settings"> }) {
  const chat = useConversation(panel.conversationId);
  return (
    <EditPane title="Публикации и комментарии" subtitle={chat?.title}>
      <div className="detailsColumn">
        {chat?.type === "channel" &&
          chat.channel &&
          (chat.capabilities?.can_manage ? (
            <Card>
              <ChannelSettingsForm channelId={chat.id} channel={chat.channel} />
            </Card>
          ) : (
            <Banner variant="warning">Настройки канала могут менять только его администраторы.</Banner>
          ))}
      </div>
    </EditPane>
  );
}

interface ChannelSettingsFormProps {
  channelId: string;
  channel: NonNullable<ConversationSummary["channel"]>;
}

/** Starts over from the server's values whenever their revision changes. */
export function ChannelSettingsForm({ channelId, channel }: ChannelSettingsFormProps) {
  const app = useApp();
  const held = settingsOf(channel);
  const [edited, setEdited] = useState(held);
  const [saved, setSaved] = useState(false);
  const { saving, error, run } = useFormRequest("Не удалось сохранить настройки");
  const settings = edited.revision === held.revision ? edited : held;

  function change(fields: Partial<ChannelSettings>) {
    setEdited({ ...settings, ...fields });
    setSaved(false);
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    setSaved(false);
    void run(() => saveChannelSettings(app, channelId, settings).then(() => setSaved(true)));
  }

  return (
    <form className="channelSettings" onSubmit={submit}>
      <Checkbox
        label="Разрешить комментарии"
        checked={settings.comments_enabled}
        disabled={saving}
        onChange={(comments_enabled) => change({ comments_enabled })}
      />
      <SelectField
        label="Автор новых публикаций"
        hint="Изменение автора применяется только к новым публикациям."
        value={settings.author_mode}
        disabled={saving}
        onChange={({ target }) => change({ author_mode: authorMode(target.value) })}
      >
        <option value="channel">Канал</option>
        <option value="sender">Отправитель</option>
      </SelectField>
      {error && <Banner variant="danger">{error}</Banner>}
      <footer>
        <Button type="submit" variant="primary" busy={saving}>
          {saving ? "Сохраняем…" : "Сохранить настройки канала"}
        </Button>
        <span role="status">
          {saved && (
            <>
              <CheckGlyph size="small" />
              Настройки сохранены
            </>
          )}
        </span>
      </footer>
    </form>
  );
}

function settingsOf(block: ChannelSettingsFormProps["channel"]): ChannelSettings {
  const { revision = 0, comments_enabled = false } = block;
  return { revision, comments_enabled, author_mode: authorMode(block.author_mode) };
}

function authorMode(value: string | undefined): ChannelSettings["author_mode"] {
  return value === "sender" ? "sender" : "channel";
}
