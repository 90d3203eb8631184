import type { Conference } from "../../client/records/conference.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { createWorkMeter } from "./mainThread.ts";
import { type Figure, type Sampler, type Stage, takeTurns } from "./measurement.ts";
import { openWorkplace, type Workplace } from "./workplace.ts";

const MARKS = 300;
const POINTS = 24;
const MOVES = 40;
/** For each move to have a frame of its own. */
const MOVE_PAUSE_MS = 20;
const LINGER_MS = 100;

/** The main thread's work for one move of the pointer while a line is drawn, on a full sheet and on an empty one. */
export async function measureDrawing(stage: Stage): Promise<Figure> {
  await using full = await openWorkplace(stage, { chats: 50, histories: [5] });
  await using empty = await openWorkplace(stage, { chats: 50, histories: [5] });
  const samplers = { value: await openSheet(full, MARKS), floor: await openSheet(empty, 0) };
  const figure = await takeTurns(samplers, { warmUp: 2, counted: 11 });
  return { ...figure, note: `${MARKS} marks of ${POINTS} points` };
}

async function openSheet({ server, openAtChat }: Workplace, marks: number): Promise<Sampler> {
  const { pavel, marina } = PEOPLE;
  const page = await openAtChat(0);
  const { id } = server.createGroup({ title: "Планёрка", memberIds: [pavel.id, marina.id] });
  const call = `POST /v1/conversations/${id}/conference/start`;
  const { conference } = await server.request<{ conference: Conference }>(marina.id, call);
  const sheet = `POST /v1/conference-sessions/${conference.active_session_id}/whiteboard`;
  await server.request(marina.id, sheet);
  for (let index = 0; index < marks; index++) {
    const mark = { id: `mark ${index}`, tool: "pen", color: "#17212b", width: 3, points: lineOf(index) };
    await server.request(marina.id, `${sheet}/actions`, { operation_id: mark.id, action: { type: "add", mark } });
  }
  await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();
  await page.getByRole("button", { name: "Открыть лист для рисования" }).click();
  await page.waitForFunction((count) => document.querySelectorAll(".drawingCanvas polyline").length === count, marks);
  const canvas = await page.locator(".drawingCanvas").boundingBox();
  if (!canvas) throw new Error("The sheet is not shown");
  const measure = await createWorkMeter(page);

  return async () => {
    const moveTo = (step: number) =>
      page.mouse.move(canvas.x + (canvas.width * (step + 5)) / (MOVES + 10), canvas.y + canvas.height * 0.6);
    await moveTo(0);
    await page.mouse.down();
    const { ms } = await measure(async () => {
      for (let step = 1; step <= MOVES; step++) {
        await moveTo(step);
        await page.waitForTimeout(MOVE_PAUSE_MS);
      }
    }, LINGER_MS);
    await page.mouse.up();
    await page.getByText("Сохранено", { exact: true }).waitFor();
    await page.getByRole("button", { name: "Отменить пометку" }).click();
    await page.waitForFunction((count) => document.querySelectorAll(".drawingCanvas polyline").length === count, marks);
    return ms / MOVES;
  };
}

/** All over the sheet, and each a little different. */
function lineOf(index: number) {
  return Array.from({ length: POINTS }, (_, step) => ({
    x: ((index * 7) % 80) / 100 + step / 150,
    y: ((index * 13) % 85) / 100 + Math.sin(index + step) / 20 + 0.05,
  }));
}
