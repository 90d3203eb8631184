import { useState } from "react";
import { TextButton } from "../../look/controls/Button.tsx";
import { SelectField, TextAreaField, TextField } from "../../look/controls/Field.tsx";
import { Segments } from "../../look/controls/Segments.tsx";
import { PlusGlyph } from "../../look/icons/glyphs.ts";
import { ScheduleFields } from "./ScheduleFields.tsx";
import { DateFields, DurationField, ZoneField } from "./timeFields.tsx";
import type { Planner } from "./usePlanner.ts";

/** What the meeting is, and when. */
export function MeetingCard({ planner }: { planner: Planner }) {
  const { setup, fields, change, reading } = planner;
  const { offers, startsNow } = reading;
  const [describes, setDescribes] = useState(fields.description !== "");
  const space = setup.spaces.find(({ id }) => id === fields.spaceId);
  const offersStart =
    offers.startNow && (Boolean(setup.chat) || !fields.chatId) && setup.edited?.planning?.schedule_version !== 1;
  return (
    <section className="card meetingCard plannerMeeting">
      <h3>Встреча</h3>
      <div className="fieldRow fieldRow-lead">
        <TextField
          label="Название"
          autoFocus
          required
          maxLength={200}
          autoComplete="off"
          placeholder="Например, обсуждение проекта"
          value={fields.title}
          onChange={(event) => change({ title: event.target.value })}
        />
        {!setup.edited && (
          <SelectField
            label="Пространство"
            value={fields.spaceId}
            disabled={setup.chat !== undefined}
            onChange={(event) => change({ spaceId: event.target.value, chatId: "" })}
          >
            {/* A chat may belong to a space that the user is not in. */}
            {!space && <option value={fields.spaceId} />}
            {setup.spaces.map(({ id, title }) => (
              <option key={id} value={id}>
                {title}
              </option>
            ))}
          </SelectField>
        )}
      </div>
      {describes ? (
        <TextAreaField
          label="Описание"
          rows={2}
          maxLength={5000}
          placeholder="О чём поговорим и как подготовиться"
          autoFocus={!fields.description}
          value={fields.description}
          onChange={(event) => change({ description: event.target.value })}
        />
      ) : (
        <TextButton onClick={() => setDescribes(true)}>
          <PlusGlyph size="tiny" />
          Добавить описание
        </TextButton>
      )}
      {offersStart && (
        <Segments<"now" | "later">
          label="Когда начнётся конференция"
          className="plannerGroup"
          value={startsNow ? "now" : "later"}
          options={[
            { value: "now", label: "Сейчас" },
            { value: "later", label: laterLabel(offers.schedule), disabled: !offers.schedule },
          ]}
          onChange={(start) => change({ startsNow: start === "now" })}
        />
      )}
      {startsNow ? (
        <div className="fieldRow">
          <DurationField planner={planner} />
          <ChatField planner={planner} />
        </div>
      ) : (
        <>
          <div className="fieldRow">
            <DateFields planner={planner} />
            <DurationField planner={planner} />
          </div>
          <div className="fieldRow">
            <ChatField planner={planner} />
            <ZoneField planner={planner} />
          </div>
        </>
      )}
      {setup.chat && !offers.schedule && (
        <p>
          {setup.chat.canManageSettings
            ? "Планирование в этом чате сейчас недоступно."
            : "Планировать встречи может администратор чата."}
        </p>
      )}
      {fields.chatId && (
        <p>
          В чате «{chatTitle(planner)}». Встреча связана с этим чатом, его участники приглашены. Гости останутся в нём и
          получат доступ к его истории.
        </p>
      )}
      {!startsNow && <ScheduleFields planner={planner} />}
    </section>
  );
}

function ChatField({ planner }: { planner: Planner }) {
  const { setup, fields, change, reading } = planner;
  const inSpace = setup.chats.filter(({ spaceId }) => spaceId === fields.spaceId);
  // Chosen earlier, it may be closed to the user by now, who has to be able to choose anew.
  const isGone = fields.chatId !== "" && !inSpace.some(({ id }) => id === fields.chatId);
  if (setup.edited || setup.chat || !reading.offers.series || (inSpace.length === 0 && !isGone)) return null;
  return (
    <SelectField
      label="Чат"
      value={fields.chatId}
      // Whoever is in the chat can start a call there at any time: here it is planned.
      onChange={({ target }) => change({ chatId: target.value, ...(target.value && { startsNow: false }) })}
    >
      <option value="">Отдельная конференция</option>
      {isGone && <option value={fields.chatId}>{chatTitle(planner)}</option>}
      {inSpace.map((each) => (
        <option key={each.id} value={each.id}>
          {each.title}
        </option>
      ))}
    </SelectField>
  );
}

function chatTitle({ setup: { chat, chats, edited }, fields }: Planner): string {
  const chosen = chat ?? chats.find(({ id }) => id === fields.chatId);
  return chosen?.title ?? edited?.chat_conversation?.title ?? "Чат конференции";
}

function laterLabel(isOffered: boolean) {
  return isOffered ? "Запланировать" : <span title="Планирование в этом чате недоступно">Запланировать</span>;
}
