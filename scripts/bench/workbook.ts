import assert from "node:assert/strict";
import { uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import { workbookFile } from "../../platform/messenger/resources/officePreviews/testDocuments.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";
import { openWorkplace, type Workplace } from "./workplace.ts";

/** Too wide for a print view, whose tabs would make one window lower than the other. */
const COLUMNS = 16;
const [LONG_ROWS, SHORT_ROWS] = [12_500, 125];
/** A whole number of tiles and of steps, so that both sheets cross as many borders between tiles. */
const LONG_SHEET_START_ROW = 9900;
const ROW_PX = 20;
const STEP_PX = 120;
const STEPS = 10;
const LINGER_MS = 150;
const CONVERSION_MS = 90_000;

/** The main thread's work for one notch of the wheel, tiles fetched on the way included: ten down and ten back up. */
export async function measureWorkbook(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [5, 5] });
  const long = await openSheet(workplace, 0, LONG_ROWS, LONG_SHEET_START_ROW);
  const short = await openSheet(workplace, 1, SHORT_ROWS, 0);
  const figure = await takeTurns({ value: long.sample, floor: short.sample }, { warmUp: 2, counted: 15 });
  const drawn = await long.drawnCells();
  assert.equal(drawn, await short.drawnCells(), "The two sheets drew different numbers of cells");
  return { ...figure, note: `${LONG_ROWS * COLUMNS} cells beside ${SHORT_ROWS * COLUMNS}; both draw ${drawn}` };
}

async function openSheet(workplace: Workplace, chat: number, rowCount: number, startRow: number) {
  const rows = Array.from({ length: rowCount }, (_, row) =>
    Array.from({ length: COLUMNS }, (_cell, column) => (column % 2 === 0 ? `Счёт ${row % 100}` : (row % 100) * column)),
  );
  const page = await workplace.openAtChat(chat);
  const send = uploader(workplace.server, PEOPLE.pavel.id, generatedChat(chat).id);
  await send([workbookFile(`Счета ${rowCount}.xlsx`, [{ name: "Счета", rows }])]);
  await page.getByRole("button", { name: `Счета ${rowCount}.xlsx` }).dispatchEvent("click");
  await page.locator(".sheetCell").first().waitFor({ timeout: CONVERSION_MS });
  const meter = await createWorkMeter(page);

  const scrollThrough = (places: number[]) =>
    page.evaluate(async (tops) => {
      for (const top of tops) {
        document.querySelector(".sheet")?.scrollTo({ top });
        do {
          await new Promise(requestAnimationFrame);
          await new Promise(requestAnimationFrame);
        } while (document.querySelector('.sheet[aria-busy="true"]'));
      }
    }, places);
  const start = startRow * ROW_PX + 3 * STEP_PX;
  const path = Array.from({ length: 2 * STEPS }, (_, step) => start + (STEPS - Math.abs(STEPS - step - 1)) * STEP_PX);
  await scrollThrough([start]);

  return {
    sample: async () => (await meter(() => scrollThrough(path), LINGER_MS)).ms / path.length,
    drawnCells: () => page.locator(".sheetCell").count(),
  };
}
