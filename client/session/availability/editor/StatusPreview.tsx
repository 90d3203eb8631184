import { AvatarWithPresenceDot } from "../../../core/avatars/AvatarWithPresenceDot.tsx";
import { onCallLabel } from "../../../core/avatars/presenceRules.ts";
import type { OwnStatusInput } from "../../../core/endpoints/statuses.ts";
import { PhoneGlyph } from "../../../look/icons/glyphs.ts";
import { Banner } from "../../../look/status/Banner.tsx";
import { personName } from "../../../records/user.ts";
import { useSlice } from "../../../runtime/context.ts";
import { sessionState } from "../../sessionState.ts";
import { useOwnIdentity } from "../../useOwnIdentity.ts";
import type { OwnPresence } from "../ownStatus.ts";
import { availabilityKindLabel, formatStatusExpiry } from "../statusTexts.ts";

/** How others will see the status that is being edited. */
export function StatusPreview({ input, presence }: { input: OwnStatusInput; presence: OwnPresence }) {
  const { photoSrc } = useOwnIdentity();
  const user = useSlice(sessionState, ({ session }) => session?.user);
  const name = personName(user) || "Вы";
  const { kind, message, expiresAt, timeZone } = input;
  const shown = { kind, online: presence.online && kind !== "away", call_activity: presence.call_activity };
  const term =
    formatStatusExpiry({ kind, expires_at: expiresAt, time_zone: timeZone }) ||
    (kind === "available" ? "Онлайн определяется автоматически" : "Выберите срок действия");
  return (
    <>
      <section className="statusPreview" aria-label="Так вас видят">
        <h3>Так вас видят</h3>
        <AvatarWithPresenceDot title={name} src={photoSrc} status={shown} />
        <div>
          <strong>{name}</strong>
          <span>{onCallLabel(shown) || `${availabilityKindLabel(kind)}${shown.online ? " · в сети" : ""}`}</span>
          {message && <bdi>{message}</bdi>}
          <small>{term}</small>
        </div>
      </section>
      {presence.call_activity?.kind === "on_call" && (
        <Banner icon={PhoneGlyph}>
          На звонке — установлено автоматически в Velmo.{kind === "away" && " Скрыто от собеседников."}
        </Banner>
      )}
    </>
  );
}
