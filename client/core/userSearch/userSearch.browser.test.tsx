import { afterEach, expect, test, vi } from "vitest";
import { render, renderHook } from "vitest-browser-react";
import { page } from "vitest/browser";
import type { FoundUser } from "../../records/search.ts";
import { stubServer } from "../testing/stubServer.ts";
import { UserSearchStatus } from "./UserSearchStatus.tsx";
import { type UserSearchOptions, useUserSearch } from "./useUserSearch.ts";

const BASE = { token: "t", sessionKey: "anna", scope: "picker", query: "" };

afterEach(() => vi.useRealTimers());

test("only a pause after two characters searches, and found users are retained within their scope", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const asked: string[] = [];
  const { result, rerender, act } = await renderHook((change?: Partial<UserSearchOptions>) =>
    useUserSearch({
      ...BASE,
      ...change,
      search: async (_, query) => (asked.push(query), { results: [{ user_id: query }] }),
    }),
  );
  const ids = (users: FoundUser[]) => users.map(({ user_id }) => user_id);
  for (const [query, pauseMs] of [
    ["😀", 300],
    ["ан", 249],
    [" анна", 200],
    ["анна ", 50],
    ["😀😀", 250],
  ] as const) {
    await rerender({ query });
    await act(() => vi.advanceTimersByTimeAsync(pauseMs));
  }
  expect(asked).toEqual(["анна", "😀😀"]);
  expect([ids(result.current.results), ids(result.current.retained)]).toEqual([["😀😀"], asked]);

  await rerender({ query: "😀😀", sessionKey: "boris" });
  expect(result.current).toMatchObject({ results: [], retained: [], loading: true });
});

test("a failed search says so and can be repeated", async () => {
  const server = stubServer();
  function Search() {
    const search = useUserSearch({ ...BASE, query: "Вера" });
    return search.results[0]?.display_name ?? <UserSearchStatus {...search} />;
  }
  await render(<Search />);
  await expect.element(page.getByRole("status")).toHaveTextContent("Ищем пользователей Велмо…");
  (await server.next()).answer({}, { status: 500 });
  await page.getByRole("alert").getByRole("button", { name: "Повторить поиск" }).click();
  (await server.next()).answer({ results: [{ user_id: "v", display_name: "Вера Орлова" }] });
  await expect.element(page.getByText("Вера Орлова")).toBeVisible();
});
