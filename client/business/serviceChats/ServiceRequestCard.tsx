/*
 * Draws one ticket with its title, priority, category and link to an outside tracker, and the
 * buttons that work on it. Whether the ticket has an outside case id decides between the button
 * that unlinks it and the one that opens the linking form. Unlinking calls its handler directly,
 * whereas resolving and the form's state go back up through the props. Only the expanded title is
 * kept here.
 */
import { useState } from "react";
import { isWebAddress } from "../../core/links/appLinks.ts";
import { classNames } from "../../look/classNames.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import type { ClientServiceRequest } from "../../records/clientService.ts";
import { useApp } from "../../runtime/context.ts";
import { CaseForm } from "./ServiceForms.tsx";

interface ServiceRequestCardProps {
  chatId: string;
  request: ClientServiceRequest;
  busy: boolean;
  /** Where the form for a link to an outside tracker hangs while it is open. */
  caseAnchor: Element | null;
  /**
   * The aria-expanded and onClick props made by the panel, spread on the button that opens the
   * form.
   */
  caseOpener: object;
  onCloseForm(): void;
  onResolve(): void;
}

/**
 * Another priority, or none, has no label here and so shows no text, though data-priority still
 * carries it, or "normal" when it is missing.
 */
const PRIORITIES: Record<string, string | undefined> = { low: "Низкий", high: "Высокий", urgent: "Срочный" };
/**
 * Counted in UTF-16 units. A title of exactly 120 is still shown whole, without the button.
 */
const LONGEST_LINE = 120;

export function ServiceRequestCard(props: ServiceRequestCardProps) {
  const { chatId, request, busy, caseAnchor, caseOpener, onCloseForm, onResolve } = props;
  const app = useApp();
  // The pager keys the card by ticket id, so the next ticket starts cut again.
  const [expanded, setExpanded] = useState(false);
  const title = request.title || "Запрос";
  // A line break makes even a short title long.
  const isLong = title.length > LONGEST_LINE || title.includes("\n");
  const priority = PRIORITIES[request.priority ?? ""];
  // Drops what is missing or empty, so no separator is left hanging: "Карты" alone stays "Карты",
  // and with the key "BANK-4" it becomes "Карты · BANK-4".
  const meta = [request.category, request.external_case_key].filter(Boolean).join(" · ");
  const isLinked = Boolean(request.external_case_id);
  return (
    <article className="serviceRequest" data-priority={request.priority ?? "normal"}>
      <div className="serviceRequestText">
        <strong className={classNames(isLong && !expanded && "serviceRequest-cut")}>{title}</strong>
        <p>
          {(priority || meta) && (
            <span>
              {priority && <b>{priority}</b>}
              {priority && meta && " · "}
              {meta}
            </span>
          )}
          {isLinked && <ExternalCase request={request} />}
          {isLong && (
            <TextButton aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
              {expanded ? "Свернуть" : "Развернуть"}
            </TextButton>
          )}
        </p>
      </div>
      {isLinked ? (
        <Button
          size="small"
          variant="quiet"
          disabled={busy}
          onClick={() => void app.do.serviceChats.handleUnlinkExternalCase(chatId, request.id)}
        >
          Отвязать
        </Button>
      ) : (
        <Button size="small" variant="quiet" disabled={busy} {...caseOpener}>
          Тикет
        </Button>
      )}
      <Button
        size="small"
        disabled={busy}
        onClick={() => {
          // Closes the open form, whichever it is, before the request starts. It stays closed if
          // the request fails.
          onCloseForm();
          onResolve();
        }}
      >
        Обработано
      </Button>
      {caseAnchor && <CaseForm chatId={chatId} anchor={caseAnchor} requestId={request.id} onClose={onCloseForm} />}
    </article>
  );
}

function ExternalCase({ request }: { request: ClientServiceRequest }) {
  // The id is there to fall back on, since the card draws this only for a ticket that has one.
  const key = request.external_case_key || request.external_case_id;
  // URL.parse gives null for a missing or malformed address where the constructor would throw. The
  // key is then plain text, as it is for an address that isWebAddress refuses.
  const url = URL.parse(request.external_case_url ?? "");
  return (
    <span>
      {url && isWebAddress(url) ? (
        <a href={url.href} target="_blank" rel="noreferrer">
          {key}
        </a>
      ) : (
        key
      )}
      {request.external_case_provider && ` · ${request.external_case_provider}`}
    </span>
  );
}
