import { useCopied } from "../../core/desktop/useCopied.ts";
import { publicAppBase } from "../../core/links/appLinks.ts";
import { Button } from "../../look/controls/Button.tsx";
import { CheckGlyph, CopyGlyph, EnvelopeGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { InviteRecord, InviteSummary } from "../../records/account.ts";
import "./InvitesPanel.css";

interface InvitesPanelProps {
  summary: InviteSummary | null;
  busy: boolean;
  onGenerate: () => void;
}

const COPIED_MARK_MS = 1800;

export function InvitesPanel({ summary, busy, onGenerate }: InvitesPanelProps) {
  const remaining = summary?.remaining_invites ?? 0;
  return (
    <>
      <section className="invitesSummary">
        <div>
          <h3>Ваши приглашения</h3>
          <p>Ссылка открывает вход в Велмо. В пространство добавьте человека сами, когда он войдёт.</p>
        </div>
        <p className="invitesFigure">
          <strong>{remaining}</strong> осталось
        </p>
        <p className="invitesFigure">
          <strong>{summary?.total_quota ?? 0}</strong> всего
        </p>
        <Button variant="primary" icon={PlusGlyph} busy={busy} disabled={remaining <= 0} onClick={onGenerate}>
          Создать приглашение
        </Button>
      </section>
      <section className="invitesHistory">
        <h3>История приглашений</h3>
        <InviteList invites={summary?.invites ?? []} />
      </section>
    </>
  );
}

function InviteList({ invites }: { invites: readonly InviteRecord[] }) {
  const { copiedText, copy } = useCopied(COPIED_MARK_MS);

  if (invites.length === 0) {
    return (
      <EmptyState
        icon={EnvelopeGlyph}
        title="Приглашений пока нет"
        text="Создайте первую ссылку и отправьте ее человеку, которого хотите пригласить в Велмо."
      />
    );
  }
  return (
    <ul>
      {invites.map((invite) => (
        <InviteRow
          key={invite.id}
          invite={invite}
          copied={copiedText === inviteLink(invite.code)}
          onCopy={() => void copy(inviteLink(invite.code))}
        />
      ))}
    </ul>
  );
}

function InviteRow({ invite, copied, onCopy }: { invite: InviteRecord; copied: boolean; onCopy: () => void }) {
  const used = invite.status === "used";
  return (
    <li className="inviteRow">
      <div>
        <strong>{used ? "Использовано" : "Не использовано"}</strong>
        <small>
          {used && invite.used_user_label ? `Активировал(а): ${invite.used_user_label}` : "Ссылка готова к отправке"}
        </small>
      </div>
      <Chip variant={used ? undefined : "accent"}>{used ? "Использовано" : "Активно"}</Chip>
      {!used && (
        <p className="inviteLink">
          <code>{inviteLink(invite.code)}</code>
          <Button size="small" icon={copied ? CheckGlyph : CopyGlyph} aria-live="polite" onClick={onCopy}>
            {copied ? "Скопировано" : "Копировать"}
          </Button>
        </p>
      )}
    </li>
  );
}

/** Points where message and conference links do: to the server that this window is signed in to. */
function inviteLink(code: string): string {
  return `${publicAppBase()}/?invite=${encodeURIComponent(code)}`;
}
