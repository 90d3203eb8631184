/*
 * Checks what an avatar shows: the pure rules for initials and tone directly, the rest by
 * rendering the components in a browser and reading the DOM. Badges are read back from class names
 * and the spoken label from the outermost element. The last test drives the picture's failure and
 * recovery through a dispatched `error` event and the announcement that the server has returned.
 */
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { announceServerReturn } from "../requests/serverReturn.ts";
import { Avatar } from "./Avatar.tsx";
import { avatarInitials, avatarTone } from "./avatarLookRules.ts";
import { AvatarWithPresenceDot } from "./AvatarWithPresenceDot.tsx";
import type { Presence } from "./presenceRules.ts";

const call_activity = { kind: "on_call" };
/**
 * Relies on the class order in the markup: the badge's own class must come second, after
 * `avatarBadgeItem`.
 */
const badgesIn = (root: Element) =>
  [...root.querySelectorAll(".avatarBadgeItem")].map((item) => item.classList[1]?.replace("avatarBadge-", ""));

// Blank titles give "?", and a word without a letter, digit or pictograph, such as the dash, is
// skipped, so «продажи» supplies the second initial. The blank name is hashed as "avatar", and the
// tone trims the name, so 11 and 13 differ by kind alone.
test("initials and colour come from the name and the kind", () => {
  const titles = ["  ", "служба поддержки клиентов", "🚀 запуск", "Команда — «продажи»"];
  expect(titles.map(avatarInitials)).toEqual(["?", "СП", "🚀З", "КП"]);
  expect([avatarTone(" ", "dm"), avatarTone("Отдел продаж", "dm"), avatarTone(" Отдел продаж", "group")]).toEqual([
    9, 11, 13,
  ]);
});

// A null label means that the avatar is hidden from assistive technology. An available person's
// message isn't spoken, since the wrapper passes no status on for them.
test.each<[Presence, string[], string | null]>([
  [{ kind: "available", online: true, message: "в офисе" }, ["status-online"], "В сети"],
  [{ kind: "available", message: "в офисе" }, [], null],
  [{ kind: "available", online: true, call_activity }, ["status-on-call"], "На звонке"],
  [{ kind: "away", online: true, call_activity }, ["status-away"], "Отошёл"],
  [{ kind: "vacation", online: true }, ["status-vacation-online"], "В отпуске, онлайн"],
  [
    { kind: "vacation", call_activity, message: " в дороге " },
    ["status-vacation-call"],
    "На звонке · В отпуске: в дороге",
  ],
])("presence %j", async (status, badges, label) => {
  const { container } = await render(<AvatarWithPresenceDot title="Анна" status={status} />);
  expect(badgesIn(container)).toEqual(badges);
  expect(container.firstElementChild?.getAttribute("aria-label")).toBe(label);
});

// The weights are lock 0, status 1 and space 2, so the space is cut although it was given first.
test("of three badges the two weightiest stay", async () => {
  const { container } = await render(
    <Avatar kind="dm" status={{ online: true }} badges={[{ kind: "space" }, { kind: "lock" }]} />,
  );
  expect(badgesIn(container)).toEqual(["lock", "status-online"]);
});

test("a picture that failed gives way to initials until another address has come, or the server is back", async () => {
  const photo = (name: string) => (
    <Avatar
      title="Анна Гусева"
      kind="dm"
      src={`data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" id="${name}"/>`}
    />
  );
  const { container, rerender } = await render(photo("first"));
  const fail = () => container.querySelector("img")?.dispatchEvent(new Event("error"));
  fail();
  // The same address again must not count as a new one, or the broken picture would be retried on
  // each render.
  await rerender(photo("first"));
  expect(container.textContent).toBe("АГ");
  announceServerReturn();
  await expect.poll(() => container.querySelector("img")?.src).toContain("first");
  fail();
  // Passing through another address forgets the failure, so "first" is tried again without news
  // from the server.
  await rerender(photo("second"));
  await rerender(photo("first"));
  expect(container.querySelector("img")?.src).toContain("first");
});
