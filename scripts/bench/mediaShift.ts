import assert from "node:assert/strict";
import { createCanvas } from "@napi-rs/canvas";
import { uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import type { Figure, Stage } from "./measurement.ts";
import { samplePictures } from "./openMediaChat.ts";
import { openWorkplace, type Workplace } from "./workplace.ts";

const PICTURES = 30;
const BUDGET_PX = 1;
/** Long enough for a picture that was asked for above the view to be in it when it comes. */
const LATE_MS = 1000;
const STEP_PX = 40;
const DIAGRAM = "```mermaid\nflowchart TD\n  Заявка --> Проверка --> Выпуск --> Доставка --> Выдача\n```";
const POLL = { question: "Какой снимок берём на обложку?", options: ["Рассвет", "Озеро", "Лес"] };

/**
 * The furthest that the row being read moves in one frame, beyond the reader's own scrolling, on the way up through a
 * chat whose pictures, diagram and poll come late. The row being read is the topmost one whose beginning is in view.
 */
export async function measureMediaShift(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 5, histories: [1] });
  await fillChat(workplace);
  workplace.server.faults.delay("GET /v1/attachments/:id", LATE_MS);
  workplace.server.faults.delay("GET /v1/attachments/:id/thumbnail", LATE_MS);
  workplace.server.faults.delay("GET /v1/conversations/:id/messages/:message/poll", LATE_MS);
  const page = await workplace.openAtChat(0);
  const { shift, frames } = await page.evaluate(scrollUp, { stepPx: STEP_PX, pictures: PICTURES });
  assert(frames > 100, "There was nothing to scroll through");
  return { value: shift, floor: BUDGET_PX, note: `${frames} frames; every third picture has no stated size` };
}

async function fillChat({ server }: Workplace): Promise<void> {
  const send = uploader(server, PEOPLE.pavel.id, generatedChat(0).id);
  const measured = samplePictures();
  for (let index = 0; index < PICTURES; index++) {
    // The server cannot measure these, so they change their shape when they arrive.
    const bytes = new Uint8Array(createCanvas(300 + index * 40, 500).toBuffer("image/avif"));
    const unmeasured = new File([bytes], `схема-${index}.avif`, { type: "image/avif" });
    await send([(index % 3 > 0 && measured[index % measured.length]) || unmeasured]);
    await send([], { body: index === PICTURES / 2 ? DIAGRAM : `Подпись к снимку ${index + 1}` });
    if (index === PICTURES / 3) await send([], { poll: JSON.stringify(POLL) });
  }
}

/** Runs in the page, until it stands at the top with everything loaded. */
async function scrollUp({ stepPx, pictures }: { stepPx: number; pictures: number }) {
  const body = document.querySelector(".threadBody") as HTMLElement;
  const afterFrame = () =>
    new Promise((done) =>
      requestAnimationFrame(() => void scheduler.postTask(() => done(0), { priority: "user-blocking" })),
    );
  const isDone = () =>
    body.scrollTop === 0 &&
    [...body.querySelectorAll<HTMLImageElement>(".messageMediaTile > img")].filter((it) => it.complete).length ===
      pictures &&
    body.querySelector(".diagramBlock img") &&
    body.querySelector(".pollOption:enabled");
  const deadline = performance.now() + 120_000;
  let shift = 0;
  let frames = 0;
  await afterFrame();
  for (; !isDone(); frames++) {
    if (performance.now() > deadline) throw new Error("The pictures, the diagram or the poll never came");
    const edge = body.getBoundingClientRect().top;
    const row = [...body.querySelectorAll(".messageRow")].find(
      (it) => it.checkVisibility({ contentVisibilityAuto: true }) && it.getBoundingClientRect().top >= edge,
    );
    const [top, from] = [row?.getBoundingClientRect().top ?? NaN, body.scrollTop];
    // A diagram is drawn only while it is near the view, so the reader waits for it.
    const undrawn = body.querySelector(".diagramBlock:not(:has(img))");
    if (!undrawn || undrawn.getBoundingClientRect().top < edge) {
      body.dispatchEvent(new WheelEvent("wheel", { deltaY: -stepPx }));
      body.scrollTop -= stepPx;
    }
    const scrolled = from - body.scrollTop;
    await afterFrame();
    shift = Math.max(shift, Math.abs((row?.getBoundingClientRect().top ?? NaN) - top - scrolled));
  }
  return { shift, frames };
}
