import { useState, type FormEvent, type ReactNode } from "react";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { PencilGlyph, PersonGlyph, PhoneGlyph } from "../../look/icons/glyphs.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { contactBook } from "../../session/contacts/contactBook.ts";
import { BridgeBadge } from "../marks/BridgeBadge.tsx";
import { findProvider } from "../marks/providers.tsx";
import { bridgeIdentityCaption, bridgeIdentityName, describeBridgeIdentity } from "./bridgeIdentityTexts.ts";
import { joinedName, privateNameOf, resetContactName, saveContactName, type PrivateName } from "./contactName.ts";
import type { ContactIdentity } from "./useContactIdentity.ts";
import "./ContactInfoDialog.css";

interface ContactInfoDialogProps {
  userId: string;
  person: ContactIdentity;
  onClose(): void;
}

export function ContactInfoDialog({ userId, person, onClose }: ContactInfoDialogProps) {
  const app = useApp();
  const stored = privateNameOf(useSlice(contactBook, (book) => book.contactsByUserId[userId]));
  const [typed, setTyped] = useState<PrivateName>();
  const [editing, setEditing] = useState(false);
  const { saving: busy, error, run } = useFormRequest("Не удалось сохранить имя контакта");
  const name = typed ?? stored;
  const storedName = joinedName(stored);

  function save(event: FormEvent) {
    event.preventDefault();
    if (joinedName(name)) void run(() => saveContactName(app, userId, name));
  }

  function reset() {
    void run(() => resetContactName(app, userId).then(() => setTyped(undefined)), "Не удалось сбросить имя контакта");
  }

  return (
    <Dialog
      className="contactInfo"
      title="О контакте"
      closeLabel="Закрыть информацию о контакте"
      dismissible={!busy}
      onClose={onClose}
    >
      {error && <Banner variant="danger">{error}</Banner>}
      <Information person={person} />
      <section>
        <header>
          <h3>Ваше имя для контакта</h3>
          <TextButton aria-expanded={editing} onClick={() => setEditing(!editing)}>
            {editing ? "Скрыть" : "Редактировать"}
          </TextButton>
        </header>
        <p>Так контакт будет отображаться в вашем списке чатов и в переписке.</p>
        {editing ? (
          <form onSubmit={save}>
            <TextField
              label="Имя"
              placeholder="Мария"
              autoComplete="off"
              autoFocus
              readOnly={busy}
              value={name.firstName}
              onChange={({ target }) => setTyped({ ...name, firstName: target.value })}
            />
            <TextField
              label="Фамилия"
              placeholder="Кузнецова"
              autoComplete="off"
              readOnly={busy}
              value={name.lastName}
              onChange={({ target }) => setTyped({ ...name, lastName: target.value })}
            />
            <footer>
              {storedName && (
                <Button variant="quiet" disabled={busy} onClick={reset}>
                  Сбросить имя
                </Button>
              )}
              <Button type="submit" variant="primary" disabled={busy || !joinedName(name)}>
                Сохранить контакт
              </Button>
            </footer>
          </form>
        ) : (
          <Fact mark={<PencilGlyph />} value={storedName || "Не задано"} caption="Имя у вас">
            {storedName ? (
              <TextButton disabled={busy} onClick={reset}>
                Сбросить
              </TextButton>
            ) : (
              "Видно только вам"
            )}
          </Fact>
        )}
      </section>
    </Dialog>
  );
}

function Information({ person }: { person: ContactIdentity }) {
  const { isExternal, phoneHint, serverLabel, contactLabel, bridgeIdentities } = person;
  return (
    <section>
      <h3>Информация</h3>
      <Fact
        mark={<PhoneGlyph />}
        value={isExternal ? "Нет номера в Велмо" : phoneHint || "Не указан"}
        caption="Телефон"
      >
        {isExternal ? "Внешний контакт, не пользователь Велмо" : "Контакт в Велмо"}
      </Fact>
      <Fact mark={<PersonGlyph />} value={serverLabel || contactLabel} caption="Имя профиля">
        Как человек назвал себя сам
      </Fact>
      {bridgeIdentities.map((identity) => (
        <Fact
          key={[identity.bridge_id, identity.provider_user_id, identity.provider_chat_id].join()}
          mark={<BridgeBadge provider={identity.provider} compact />}
          value={bridgeIdentityName(identity)}
          caption={bridgeIdentityCaption(identity, findProvider(identity.provider)?.name)}
        >
          {describeBridgeIdentity(identity)}
        </Fact>
      ))}
    </section>
  );
}

/** Unlike a list row it cuts nothing short: these are things that people read out and copy. */
function Fact({ mark, value, caption, children }: Record<"mark" | "value" | "caption" | "children", ReactNode>) {
  return (
    <div className="contactFact">
      <span className="listRowIcon">{mark}</span>
      <span>
        <strong>{value}</strong>
        <small>{caption}</small>
      </span>
      <small>{children}</small>
    </div>
  );
}
