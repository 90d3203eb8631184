/*
 * Checks the text writer by direct calls and the text and picture routes through a test server.
 * The picture tests share a helper that starts a server, signs in Павел and returns functions to
 * place an order and to wait for its outcome. A pace of zero takes the pauses out of the server's
 * work, but a job still runs after its order is answered, so outcomes are polled.
 */
import { createCanvas, loadImage } from "@napi-rs/canvas";
import { expect, test } from "vitest";
import type { ImageEditCapabilities, ImageEditJob } from "../../../../client/records/imageEdit.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { caller, callerAs, testServer } from "../../testClient.ts";
import { rewriteText, type WritingOrder } from "./rewriteText.ts";

/**
 * An order that asks for nothing beyond correction; each case overrides what it needs.
 */
const PLAIN: WritingOrder = { tone: "", language: "", shorten: false, instructions: "", isPost: false };
const JOBS = `/v1/conversations/${CHATS.launch.id}/image-edits`;
/**
 * A mention, a link, code and a bare address, each holding something that would be corrected in
 * ordinary text, such as еще without ё or a misplaced comma. The case below expects all of it back
 * unchanged.
 */
const VERBATIM = "@марина, см. [тут](https://a.ru/еще?x=1,y) и `щас ,так` на https://b.ru/еще";

test.each<[string, Partial<WritingOrder>, string]>([
  ["превет марина ,щас зделаю но  позже", {}, "Привет, Марина, сейчас сделаю, но позже."],
  [`${VERBATIM}\n\n- **еще** раз`, {}, `${VERBATIM}\n\n- **Ещё** раз`],
  ["Привет, глянь отчёт.", { tone: "formal" }, "Здравствуйте, посмотрите отчёт."],
  ["Отчёт готов.", { tone: "positive" }, "Отчёт готов.\n\nВсё получится!"],
  ["ну в общем отчёт (тот самый) готов", { shorten: true }, "Отчёт готов."],
  ["коллеги отчет готов", { language: "english" }, "Colleagues, the report is ready."],
  ["Встреча в среду.", { instructions: "замени среду на пятницу" }, "Встреча в пятницу."],
  [
    "как выдать карту. проверьте паспорт. выдайте конверт",
    { isPost: true, instructions: "Post purpose: guide.\nDo not use emojis." },
    "**Как выдать карту**\n\n1. Проверьте паспорт.\n2. Выдайте конверт.\n\nСохраните, чтобы не потерять.",
  ],
])("the writer makes of %j with %j", (text, order, expected) => {
  expect(rewriteText(text, { ...PLAIN, ...order })).toBe(expected);
});

// A language or an instruction beyond the local writer has to raise an error rather than return
// the text as if the order had been met.
test.each([{ language: "Суахили" }, { instructions: "стихами" }])("it does not pretend to manage %j", (order) => {
  expect(() => rewriteText("Отчёт готов.", { ...PLAIN, ...order })).toThrow("Локальный сервер");
});

// Both calls go to one server as one user, since the second answer depends on the first having
// been given: the greeting and the verb are replaced by synonyms.
test("the same order again gets another variant", async () => {
  const call = callerAs(await testServer({ answerPace: 0 }), PEOPLE.pavel);
  const correct = () => call("POST /v1/text/correct", { text: "колеги отчет готов" });
  expect(await correct()).toMatchObject({ corrected_text: "Коллеги, отчёт готов." });
  expect(await correct()).toMatchObject({ corrected_text: "Команда, отчёт подготовлен." });
});

/**
 * Starts a fresh server for each call, so jobs and spent tokens of one test do not count in
 * another.
 */
async function studio() {
  const server = await testServer({ answerPace: 0 });
  const token = server.mintSession(PEOPLE.pavel.id).accessToken;
  const call = caller(server, token);
  const { owning_space_id } = await call<ImageEditCapabilities>(`GET ${JOBS}/capabilities`);
  function order(fields: object, image?: Uint8Array) {
    const form = new FormData();
    // Without an image the order asks for a generated cover, with one for an edit. The fields come
    // last, so a test can override the billing space or the prompt.
    form.set(
      "metadata",
      JSON.stringify({ generate: !image, billing_space_id: owning_space_id, prompt: "Горы", ...fields }),
    );
    if (image) form.set("image", new File([new Uint8Array(image)], "a.png", { type: "image/png" }));
    return call<ImageEditJob>(`POST ${JOBS}`, form);
  }
  // Asks again until the expectation holds, for up to ten seconds.
  const outcome = (requestId: string) =>
    expect.poll(() => call(`GET ${JOBS}/request/${requestId}`), { timeout: 10_000 });
  return { server, token, order, outcome };
}

test("a photo is altered as asked, once for one request, and shown to nobody else", async () => {
  const { server, token, order, outcome } = await studio();
  const canvas = createCanvas(8, 8);
  const context = canvas.getContext("2d");
  context.fillStyle = "red";
  context.fillRect(0, 0, 8, 8);
  const fields = { request_id: "r", prompt: "Сделай чёрно-белым" };
  const { id } = await order(fields, canvas.toBuffer("image/png"));
  // The same request_id returns the job that exists, so a client that retries does not pay twice.
  expect(await order(fields, canvas.toBuffer("image/png"))).toMatchObject({ id });
  await outcome("r").toMatchObject({ status: "completed", charged: true });

  // Fetched directly because the answer is the picture's bytes, which are decoded below.
  const answer = await fetch(`${server.origin}/api${JOBS}/${id}/result`, {
    headers: { Authorization: `Bearer ${token}` },
  });
  context.drawImage(await loadImage(await answer.arrayBuffer()), 0, 0);
  // In a grey pixel red, green and blue are equal, so the set has one member; the original red,
  // 255, 0, 0, would leave two.
  expect(new Set(context.getImageData(4, 4, 1, 1).data.slice(0, 3)).size).toBe(1);
  // Another user's job is answered as if it did not exist.
  expect(await callerAs(server, PEOPLE.marina)(`GET ${JOBS}/${id}`)).toMatchObject({ http: 404 });
  expect(await order({ request_id: "text" }, Buffer.from("text"))).toMatchObject({ http: 415 });
  expect(await order({ request_id: "alien", billing_space_id: "other" })).toMatchObject({ http: 403 });
});

test("a failed job costs nothing, and a space that has spent its tokens is refused", async () => {
  const { order, outcome } = await studio();
  // This failed job comes first on purpose: if it held its price, the twelfth order below would
  // already be refused.
  await order({ request_id: "failing", prompt: "Горы #сбой" });
  await outcome("failing").toMatchObject({ status: "failed", charged: false });
  const answers = [];
  // Ordered one after another, so that the refusal falls on the last one.
  for (let index = 0; index < 13; index++) answers.push((await order({ request_id: `r${index}` })).http);
  expect(answers).toEqual([...Array(12).fill(200), 402]);
});
