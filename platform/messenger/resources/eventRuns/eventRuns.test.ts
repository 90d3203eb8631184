/*
 * Drives the event runs over HTTP as several sample people, and the table reader directly. The
 * first test walks one run from its blank notes to the answers of three guests, each step relying
 * on the state that the ones before it left. The second checks who may touch a group's run, and
 * the last reads the same small table in three formats.
 */
import { strToU8 } from "fflate";
import { expect, test } from "vitest";
import type { EventRecipient, EventRun } from "../../../../client/records/eventRun.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { callerAs, testServer } from "../../testClient.ts";
import { workbookFile } from "../officePreviews/testDocuments.ts";
import { EVENT_CHAT, ORGANISER_CHAT, ORGANISER_ID } from "./sampleEvent.ts";
import { tableOf } from "./tableOf.ts";

const AGENT = { virtual_user_id: ORGANISER_ID };

test("a run starts only as it was compiled, and plays out: seats fill, others wait or decline", async () => {
  const server = await testServer({ answers: true, answerPace: 0.01 });
  const pavel = callerAs(server, PEOPLE.pavel);
  const { id } = await pavel<EventRun>(`POST /v1/event-runs/from-conversation/${ORGANISER_CHAT.id}`, AGENT);
  const run = `/v1/event-runs/${id}`;
  const form = new FormData();
  const phones = [PEOPLE.anna, PEOPLE.olga, PEOPLE.viktor].map(({ phone }) => phone);
  form.set("file", new File([["phone", ...phones, "12-34"].join("\n")], "гости.csv"));
  expect(await pavel(`POST ${run}/recipients:upload`, form)).toMatchObject({
    errors: [expect.stringMatching("Строка 5")],
  });
  // A new run has no title or date, so its notes compile with errors.
  expect(await pavel(`POST ${run}/workflow:compile`)).toMatchObject({ accepted: false });
  await pavel(`PATCH ${run}/notes`, { notes: "Название: Чай\nДата: завтра\nМест: 1" });
  // Editing the notes threw the compiled workflow away, so starting is a conflict until they are
  // compiled again.
  expect(await pavel(`POST ${run}:start`)).toMatchObject({ http: 409 });

  await pavel(`POST ${run}/workflow:compile`);
  await pavel(`POST ${run}:start`);
  const recipients = async () => (await pavel<{ recipients: EventRecipient[] }>(`GET ${run}/recipients`)).recipients;
  const states = async () => (await recipients()).map(({ state }) => state);
  // Answers go by place in the list: the first guest takes the one seat, the second agrees too
  // late, the third declines.
  await expect.poll(states, { timeout: 10_000 }).toEqual(["registered", "waitlisted", "declined"]);
});

test("a group's run is for its managers, and does not exist for outsiders", async () => {
  const server = await testServer();
  const open = `POST /v1/event-runs/from-conversation/${EVENT_CHAT.id}`;
  const { id } = await callerAs(server, PEOPLE.marina)<EventRun>(open, AGENT);
  expect(await callerAs(server, PEOPLE.anna)(`GET /v1/event-runs/${id}:export`)).toMatchObject({ http: 403 });
  expect(await callerAs(server, PEOPLE.viktor)(`DELETE /v1/event-runs/${id}`)).toMatchObject({ http: 404 });
});

const WORKBOOK = await workbookFile("список.xlsx", [
  {
    name: "Гости",
    rows: [
      ["name", "", "phone"],
      ['Ли, "Ан"', "", 7],
    ],
  },
]).bytes();

test.each([
  ["список.csv", strToU8('\uFEFFname,,phone\r\n"Ли, ""Ан""",,7')],
  ["список.tsv", strToU8('name\t\tphone\nЛи, "Ан"\t\t7')],
  ["список.xlsx", WORKBOOK],
])("%s is read as a table", (name, bytes) => {
  // Rows are cut to three cells because a sheet is padded to a fixed width, and the last row of a
  // text ends with one more empty cell.
  expect(tableOf({ name, type: "", bytes }).map((row) => row.slice(0, 3))).toEqual([
    ["name", "", "phone"],
    ['Ли, "Ан"', "", "7"],
  ]);
});
