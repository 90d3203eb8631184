import type { Page } from "playwright";
import type { JsonRecord } from "../../client/records/json.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { holdMeeting } from "../conferences/meetingPage.ts";

type Place = [x: number, y: number];

const INK = { color: "#17212b", width: 3 };
const points = (...places: Place[]) => places.map(([x, y]) => ({ x, y }));

/** How a card gets from an order to its client. */
const SCHEME: JsonRecord[] = [
  { ...INK, tool: "rectangle", points: points([0.1, 0.25], [0.3, 0.48]) },
  { ...INK, tool: "text", text: "Заявка", points: points([0.15, 0.38]) },
  { ...INK, tool: "arrow", points: points([0.32, 0.365], [0.42, 0.365]) },
  { ...INK, tool: "ellipse", points: points([0.43, 0.24], [0.66, 0.49]) },
  { ...INK, tool: "text", text: "Печать карты", points: points([0.462, 0.38]) },
  { ...INK, tool: "arrow", points: points([0.68, 0.365], [0.78, 0.365]) },
  { ...INK, tool: "text", text: "Мурманск?", width: 6, color: "#c0304a", points: points([0.79, 0.39]) },
  { ...INK, tool: "marker", color: "#ffdf38", points: points([0.79, 0.37], [0.96, 0.365]) },
];

/** A meeting whose sheet shows a scheme of Ольга's. */
export async function drawInMeeting(server: MessengerServer): Promise<void> {
  const { olga } = PEOPLE;
  const { active_session_id } = await holdMeeting(server);
  const sheet = `POST /v1/conference-sessions/${active_session_id}/whiteboard`;
  await server.request(olga.id, sheet);
  for (const [index, mark] of SCHEME.entries()) {
    const action = { type: "add", mark: { ...mark, id: `mark ${index}` } };
    await server.request(olga.id, `${sheet}/actions`, { operation_id: `scheme ${index}`, action });
  }
}

/** With the mouse, through these shares of the picture, as soon as it takes a line. */
export async function drawLine(page: Page, ...way: Place[]): Promise<void> {
  const box = await page.locator(".drawingCanvas-held").boundingBox();
  if (!box) throw new Error("There is nothing to draw on");
  for (const [index, [x, y]] of way.entries()) {
    await page.mouse.move(box.x + x * box.width, box.y + y * box.height, { steps: 8 });
    if (index === 0) await page.mouse.down();
  }
  await page.mouse.up();
}

/** How many finished marks the page shows. */
export const marksOn = (page: Page) => page.locator(".drawingCanvas > svg:first-child > g").count();
