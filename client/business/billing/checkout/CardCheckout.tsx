import { useEffect, useMemo, useRef } from "react";
import { publicAppUrlOrDefault } from "../../../core/config/runtimeConfig.ts";
import type { DialogProps } from "../../../frame/layout/lazyDialog.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { Dialog } from "../../../look/overlays/Dialog.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import { useApp } from "../../../runtime/context.ts";
import { defineResource } from "../../../runtime/runtime.ts";
import { formatRubles } from "../billingRules.ts";
import { reloadSpaceBilling } from "../spaceBilling.ts";
import { isPaymentNews, splitCheckoutUrl } from "./checkoutUrlRules.ts";
import { pollInvoicePayment } from "./pollInvoicePayment.ts";
import "./CardCheckout.css";

const FRAME_NAME = "velmo-robokassa-payment-frame";
const SUBMIT_DELAY_MS = 150;

/** An address is submitted by itself only once: a payment that has begun there must not begin anew. */
const submission = defineResource("paymentSubmission", "account", () => ({ lastUrl: "" }));

/** The provider's own page in a frame. The number of the card never passes through here. */
export function CardCheckout({ dialog: payment, onClose }: DialogProps<"card-payment">) {
  const app = useApp();
  const { spaceId, url, number, total } = payment;
  const { action, fields } = useMemo(() => splitCheckoutUrl(url), [url]);
  const form = useRef<HTMLFormElement>(null);
  const frame = useRef<HTMLIFrameElement>(null);

  useEffect(() => pollInvoicePayment(app, payment), [app, payment]);

  useEffect(() => {
    const submitted = app.resource(submission);
    if (submitted.lastUrl === url) return;
    submitted.lastUrl = url;
    const timer = setTimeout(() => form.current?.requestSubmit(), SUBMIT_DELAY_MS);
    return () => clearTimeout(timer);
  }, [app, url]);

  useEffect(() => {
    // The provider sends the payer on to a page of the messenger's own server when all is done.
    const origins = [url, publicAppUrlOrDefault(), location.href].map((address) => URL.parse(address)?.origin);
    function hear(event: MessageEvent<unknown>) {
      if (!isPaymentNews(event, frame.current?.contentWindow, origins)) return;
      reloadSpaceBilling(app, spaceId).catch((error: unknown) =>
        console.warn("[billing] the account was not read after a payment", error),
      );
    }
    window.addEventListener("message", hear);
    return () => window.removeEventListener("message", hear);
  }, [app, spaceId, url]);

  return (
    <Dialog
      title="Оплатить картой"
      label="Оплата картой"
      closeLabel="Закрыть"
      wide
      className="cardCheckout"
      onClose={onClose}
      footer={
        <>
          <Button variant="quiet" onClick={onClose}>
            Закрыть
          </Button>
          {action && (
            <a className="button" href={url} target="_blank" rel="noopener noreferrer">
              Открыть в браузере
            </a>
          )}
        </>
      }
    >
      <p>
        Счет {number} · {formatRubles(total)}
      </p>
      {action ? (
        <>
          <form ref={form} className="cardCheckoutForm" method="post" action={action} target={FRAME_NAME}>
            {fields.map(([name, value], index) => (
              <input key={index} type="hidden" name={name} value={value} />
            ))}
            <p>
              <strong>Открываем форму Robokassa...</strong>
              Если форма не появилась автоматически, нажмите кнопку ниже.
            </p>
            <Button type="submit" size="small">
              Открыть форму оплаты
            </Button>
          </form>
          <iframe ref={frame} name={FRAME_NAME} title="Оплата Robokassa" src="about:blank" />
        </>
      ) : (
        <Banner variant="danger">Сервер прислал неверный адрес оплаты. Выберите оплату по счету.</Banner>
      )}
    </Dialog>
  );
}
