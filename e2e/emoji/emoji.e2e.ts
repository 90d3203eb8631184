import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { field, fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { named, openPicker, openReactionPicker } from "./pickerPage.ts";

const { pavel, marina } = PEOPLE;

test("emoji are found in Russian and picked by keys, for a text and for a reaction", async ({ server, openPerson }) => {
  const { id } = server.createGroup({ title: "Планёрка", memberIds: [marina.id, pavel.id] });
  server.post(marina.id, id, "Едем в горы");
  const { page } = await openPerson(pavel);
  const { keyboard } = page;
  const focused = (name: string) => named(page, name).and(page.locator(":focus")).waitFor();
  await openChat(page, "Планёрка");
  await keyboard.insertText("Ура!");
  await keyboard.press("ArrowLeft");

  await named(page, "Эмодзи и стикеры").click();
  await page.locator(".picker input:focus").waitFor();
  for (const key of ["ArrowDown", "End"]) await keyboard.press(key);
  await focused("Выбрать 🚩");
  expect(await page.locator(".emojiCell").count()).toBeLessThan(200);
  await keyboard.press("f");
  await keyboard.insertText("ox лиса");
  await keyboard.press("Enter");
  await focused("Выбрать 🦊");
  await keyboard.press("Enter");
  await fieldText(page).toBe("Ура🦊🦊!");
  await focused("Выбрать 🦊");
  await keyboard.press("Escape");
  await page.locator(".composerRichInput:focus").waitFor();

  await page.reload();
  await openChat(page, "Планёрка");
  await openReactionPicker(page, "Едем в горы");
  await page.getByRole("heading", { name: "Недавние" }).waitFor();
  await keyboard.insertText("снежной гора");
  await named(page, "Выбрать 🏔️").click();
  await page.locator(".reaction", { hasText: "🏔️" }).waitFor();
  await page.getByRole("menu").waitFor({ state: "detached" });
});

test("a pack is imported, shared, used and removed, and no sticker costs the draft", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  const lastSticker = () => expect.poll(() => server.messages(CHATS.launch.id).at(-1)?.sticker?.title);
  await openChat(page, CHATS.launch.title);
  await page.keyboard.insertText("Черновик");

  await openPicker(page, "Стикеры");
  await named(page, "Добавить стикерпак").click();
  const link = page.getByRole("textbox", { name: "Ссылка или short name Telegram pack" });
  await link.fill("no_such_pack");
  await link.press("Enter");
  await page.getByText("Стикерпак не найден").waitFor();
  await link.fill("https://t.me/addstickers/Polar_Night");
  await link.press("Enter");
  await page.getByRole("heading", { name: "Полярная ночь" }).waitFor();
  await named(page, "Добавить").click();
  await page.getByText("1 из 1").waitFor();
  await named(page, "Отправить стикер Готово").click();
  await lastSticker().toBe("Готово");
  const picture = page.getByRole("img", { name: "Готово" }).locator("img");
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(256);

  await openPicker(page, "Стикеры");
  await named(page, "Убрать").click();
  await page.getByText("0 из 1").waitFor();
  await named(page, "Убрать из моих").click();
  await named(page, "Полярная ночь").waitFor({ state: "detached" });

  await page.getByRole("tab", { name: "Эмодзи" }).click();
  await named(page, "Выбрать 🎉").hover();
  await named(page, "Отправить 🎉 как стикер").click();
  await lastSticker().toBe("🎉");
  await fieldText(page).toBe("Черновик");

  await field(page).press("Enter");
  await expect.poll(() => server.messages(CHATS.launch.id).at(-1)?.body).toBe("Черновик");
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
  await field(page).press("ArrowUp");
  await named(page, "Эмодзи").click();
  await named(page, "Выбрать 🎉").first().waitFor();
  expect(await page.locator(".pickerModes, .emojiAsSticker").count()).toBe(0);
});
