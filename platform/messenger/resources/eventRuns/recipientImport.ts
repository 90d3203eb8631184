/*
 * Turns the rows of an uploaded table into recipients of a run. Columns are found by their names
 * in the header, phone numbers are brought to one form, and each filled row then counts as an
 * error, a duplicate or a new recipient. The answer carries these counts and the run's whole list,
 * not just the new part.
 */
import { randomUUID } from "node:crypto";
import type { RecipientImportResult } from "../../../../client/records/eventRun.ts";
import { Refusal } from "../../http/replies.ts";
import type { Organisation } from "../../organisation.ts";
import { recipientRecord, type StoredRun } from "./storedRuns.ts";

/**
 * Counts the header and blank rows too. The refusal spells the number out, so the two change
 * together.
 */
const MOST_ROWS = 5000;

/** The first row names the columns. A bad row is reported and skipped; a number that nobody has stays unresolved. */
export function importRecipients(organisation: Organisation, run: StoredRun, table: string[][]): RecipientImportResult {
  const columns = (table[0] ?? []).map((name) => name.trim().toLowerCase());
  if (!columns.includes("phone")) {
    throw new Refusal(400, "invalid_recipients", "В первой строке нужны названия столбцов, среди них phone.");
  }
  if (table.length > MOST_ROWS)
    throw new Refusal(413, "too_many_recipients", "Разделите список: в нём больше 5000 строк.");
  const userIds = new Map(organisation.users.values().map(({ phone, id }) => [phone, id]));
  // Holds the numbers of earlier uploads and, as rows are added, of this one, so loading a file
  // again adds nobody twice.
  const listed = new Set(run.recipients.map(({ phone }) => phone));
  const result = { created_count: 0, row_count: 0, duplicate_count: 0, errors: [] as string[] };

  for (const [index, row] of table.entries()) {
    if (index === 0 || row.every((text) => !text.trim())) continue;
    // A missing column has index -1, which reads as undefined and gives an empty text.
    const cell = (name: string) => row[columns.indexOf(name)]?.trim() ?? "";
    const digits = cell("phone").replace(/[\s()+-]/g, "");
    // "8 (900) 000-00-00" becomes "+79000000000": a leading 8 turns into 7 when exactly ten digits
    // follow.
    const phone = `+${digits.replace(/^8(?=\d{10}$)/, "7")}`;
    result.row_count += 1;
    if (!/^\+\d{11,15}$/.test(phone)) result.errors.push(`Строка ${index + 1}: проверьте номер телефона.`);
    else if (!/^(velmo)?$/i.test(cell("channel")))
      result.errors.push(`Строка ${index + 1}: доступен только канал velmo.`);
    else if (listed.has(phone)) result.duplicate_count += 1;
    else {
      const userId = userIds.get(phone);
      listed.add(phone);
      result.created_count += 1;
      run.recipients.push({
        id: randomUUID(),
        firstName: cell("first_name"),
        lastName: cell("last_name"),
        phone,
        userId,
        state: userId ? "imported" : "unresolved",
        resolutionNote: userId ? undefined : "номер не зарегистрирован",
        attended: false,
      });
    }
  }
  return { ...result, recipients: run.recipients.map(recipientRecord) };
}
