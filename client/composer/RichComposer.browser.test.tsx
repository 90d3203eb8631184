import { createRef, StrictMode } from "react";
import { describe, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { cdp, page, userEvent } from "vitest/browser";
import "../look/base.css";
import type { ComposerSnapshot } from "../core/messageText/composerSnapshot.ts";
import { undoInPlace } from "../look/keyboard/undoInPlace.ts";
import { RichComposer } from "./RichComposer.tsx";
import type { RichComposerHandle, RichComposerProps } from "./richComposerContract.ts";

const field = page.getByRole("textbox");
const toolbar = page.getByRole("toolbar", { name: "Форматирование сообщения" });
const picker = page.getByRole("listbox", { name: "Упоминания участников" });
const MEMBERS = [
  { user_id: "u1", display_name: "Анна Гусева" },
  { user_id: "u2", display_name: " Олег  Ли " },
];

async function mount(given: Partial<RichComposerProps> = {}) {
  const handle = createRef<RichComposerHandle>();
  const host = {
    onChange: vi.fn<(snapshot: ComposerSnapshot) => void>(),
    onSubmit: vi.fn(),
    onCancelEdit: vi.fn(),
    onRequestEditLast: vi.fn(),
    onLoadMoreMentionCandidates: vi.fn(),
  };
  const view = (changes: Partial<RichComposerProps>) => (
    <StrictMode>
      <div style={{ position: "relative", marginTop: 300 }}>
        <RichComposer
          ref={handle}
          value=""
          mentions={[]}
          placeholder="Текст"
          canSubmit
          {...host}
          {...given}
          {...changes}
        />
      </div>
    </StrictMode>
  );
  const screen = await render(view({}));
  const composer = handle.current ?? expect.unreachable();
  composer.focus();
  return {
    ...host,
    composer,
    body: () => expect.poll(() => composer.getSnapshot().body),
    rerender: (changes: Partial<RichComposerProps>) => screen.rerender(view(changes)),
  };
}

const paste = (flavours: Record<string, string>) => clip("paste", flavours);

/** Without the browser's clipboard, which other test files use at the same time. */
function clip(action: "copy" | "cut" | "paste", flavours: Record<string, string> = {}) {
  const clipboardData = new DataTransfer();
  for (const [type, data] of Object.entries(flavours)) clipboardData.setData(type, data);
  field.element().dispatchEvent(new ClipboardEvent(action, { clipboardData, bubbles: true, cancelable: true }));
  return Object.fromEntries(clipboardData.types.map((type) => [type, clipboardData.getData(type)]));
}

const NEW_LINE = "{Shift>}{Enter}{/Shift}";
const UNDO = "{ControlOrMeta>}z{/ControlOrMeta}";

test.each([
  [String.raw`\\srv\docs C:\Users\ivan\.ssh {"a":"\"b\""}`],
  ["120*60*75, 5~10 и 20~30 &amp;"],
  ["__init__.py, count(*), max(*), /srv/*/logs/*.log и *.*"],
  ["^_^ да ^_^ *_* -_- >_<"],
  ["С уважением,\nИван\n--\nООО «Ромашка»\n====="],
  ["2. Цена\n5. Срок"],
  ["500\n-\n300"],
  ["1. Да\n2. -", "Да-"],
  ["200 руб.*\n* без НДС"],
  ["Иван <ivan@mail.ru>; Ольга <olga@mail.ru>"],
  ["Иван:\n1. Отчёт\n   - до пяти\nПётр:\n1. Смета"],
  ["DIR=/tmp/_a_"],
  ["    Уважаемый Иван!\n\n    Просим ответить."],
  ["тест:\n\n    a → b"],
  ['["*.ts", "*.tsx", "**/a/**"]'],
  ["env:\n  - a: 1\n    b: 2"],
  ["@@ -1 +1 @@\n-    a\n+    b"],
  ["A=1\n# а\nB=2"],
  ["# а\nsudo b\n# в\nGet-Service c*"],
  ["_backup_\n"],
  ["SELECT u.*, o.* FROM a"],
  ["cp *.conf /etc/nginx/*"],
  ['awk \'{ print $1 "_" $2 "_" }\' a'],
  ["f[type](event) из [списка](notes.md)"],
  ["**S**MART, *a b*2 и _a_", "SMART, *a b*2 и a"],
  ["**да**/**нет** (*и/или*)", "да/нет (и/или)"],
  ["# Ссылки\nhttps://ya.ru/a_b_c", "Ссылкиhttps://ya.ru/a_b_c"],
  ["**Путь a/** и __важно__", "Путь a/ и важно"],
  [String.raw`\\srv\_docs, 2*3*4 и https://ya.ru/a\b`],
  ["- `C:\\a\\`\n- **\\\\srv\\.git** да", "C:\\a\\\\\\srv\\.git да"],
])("pasting %j keeps its signs", async (pasted, shown = pasted.replaceAll("\n", "")) => {
  const { composer } = await mount();
  paste({ "text/plain": pasted });
  await expect.poll(() => field.element().textContent).toBe(shown);
  composer.loadSnapshot(composer.getSnapshot());
  expect(field.element().textContent).toBe(shown);
});

test.each([
  ["a line right below a list", "Нужны:\n1. Чек\n2. Номер\nСрок 5 дней.", "Нужны:\n\n1. Чек\n2. Номер\n\nСрок 5 дней."],
  ["an answer right below a question", "> Когда?\nЗавтра\n> Где?\nТут", "> Когда?\n\nЗавтра\n\n> Где?\n\nТут"],
  ["an indented list", "Купить:\n\n\t1.\tЧай\n\t2.\tСок", "Купить:\n\n1. Чай\n2. Сок"],
])("%s is pasted as what it is", async (_, pasted, expected) => {
  const { body } = await mount();
  paste({ "text/plain": pasted });
  await body().toBe(expected);
});

describe("keys", () => {
  test.each([
    [`a${NEW_LINE}b`, "a  \nb"],
    ["**a** b `c` d", "**a** b `c` d"],
    [`- a${NEW_LINE}b${NEW_LINE}${NEW_LINE}c`, "- a\n- b\n\nc"],
    [`1. a${NEW_LINE}2. b${NEW_LINE}c`, "1. a\n2. b\n3. c"],
    [`- a${NEW_LINE}- b`, "- a\n- b"],
    [`- [[ ] a${NEW_LINE}[[x] **b**`, "- [ ] a\n- [x] **b**"],
    ["+ a ==b==", "+ a ==b=="],
    ["__init__ __а__", "\\_\\_init\\_\\_ **а**"],
    ["_id и user_name _а_", "\\_id и user_name *а*"],
    ["__init__.py **S**MART *a b*2", "\\_\\_init\\_\\_.py **S**MART \\*a b\\*2"],
    [`**a**${UNDO}`, "\\*\\*a\\*\\*"],
    ["f(*a), f(**b) *а*", "f(\\*a), f(\\*\\*b) *а*"],
    ["`f[[a](b)`", "`f[a](b)`"],
    ["^_^ да ^_^ *_* да *_* _а_", "^\\_^ да ^\\_^ \\*\\_\\* да \\*\\_\\* *а*"],
    ["*** да *** **а**", "\\*\\*\\* да \\*\\*\\* **а**"],
    ["120*60*75 *a*", "120\\*60\\*75 *a*"],
    ["(2+3)*4*5 f(*), g(*) «**a**»", "(2+3)\\*4\\*5 f(\\*), g(\\*) «**a**»"],
    [`a${NEW_LINE}> b${NEW_LINE}c`, "a\n\n> b\n\nc"],
    [`# a${NEW_LINE}b`, "# a\n\nb"],
    [`a${NEW_LINE}\`\`\`sql${NEW_LINE}b${NEW_LINE}c${NEW_LINE}\`\`\`${NEW_LINE}d`, "a\n\n```sql\nb\nc\n```\n\nd"],
    [`\`\`\`${NEW_LINE}a${NEW_LINE}\`\`\``, "```\na\n```"],
    ["```{Enter}a```", "```\na\n```"],
    ["a ```let b``` ```c d```", "a `let b` `c d`"],
    [`\`\`\` a${NEW_LINE}b${NEW_LINE}${NEW_LINE}${NEW_LINE}c`, "```\na\nb\n```\n\nc"],
    ["a {Control>}b{/Control}b{Control>}b{/Control} c", "a **b** c"],
    [`ab{Shift>}{ArrowLeft}{/Shift}{Control>}e{/Control}`, "a`b`"],
    [`ab{Shift>}{ArrowLeft}{/Shift}{Control>}e{/Control}${UNDO}`, "ab"],
  ])("%s", async (keys, expected) => {
    const { body, onSubmit } = await mount();
    await userEvent.keyboard(keys);
    await body().toBe(expected);
    expect(onSubmit).not.toHaveBeenCalled();
  });

  test("Enter submits what was last reported; where it makes a new line, Ctrl+Enter does", async () => {
    const { onSubmit, onChange, rerender, body } = await mount();
    await userEvent.keyboard("a{Enter}");
    expect(onSubmit).toHaveBeenCalledOnce();
    expect(onChange).toHaveBeenLastCalledWith({ body: "a", mentions: [] });

    await rerender({ enterInsertsNewline: true });
    await userEvent.keyboard("{Enter}b{Control>}{Enter}{/Control}");
    await body().toBe("a\n\nb");
    expect(onSubmit).toHaveBeenCalledTimes(2);
  });

  test("a double press leaves alone the text that comes into the field between its halves", async () => {
    const { composer, onSubmit } = await mount();
    const press = () => field.element().dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
    await userEvent.keyboard("a");
    press();
    composer.loadSnapshot({ body: "Черновик", mentions: [] });
    press();
    expect(onSubmit).toHaveBeenCalledTimes(1);
    composer.insertText("!");
    press();
    expect(onSubmit).toHaveBeenCalledTimes(2);
  });

  test("the Enter that ends a composition sends nothing", async () => {
    const { onSubmit, body } = await mount();
    await cdp().send("Input.imeSetComposition", { text: "にほ", selectionStart: 2, selectionEnd: 2 });
    await cdp().send("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Enter", windowsVirtualKeyCode: 229 });
    await cdp().send("Input.insertText", { text: "日本" });
    await body().toBe("日本");
    expect(onSubmit).not.toHaveBeenCalled();
  });

  test("a colleague picked in the middle of a composed name is mentioned, and what is pasted then goes in", async () => {
    const { composer, body } = await mount({ mentionEnabled: true, mentionCandidates: MEMBERS });
    const compose = (text: string) =>
      cdp().send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
    await compose("@Ан");
    await userEvent.click(picker.getByText("Анна Гусева").first());
    await compose("да");
    paste({ "text/plain": "!" });
    await userEvent.keyboard("?");
    await body().toBe("@Анна Гусева да!?");
    expect(composer.getSnapshot().mentions).toMatchObject([{ user_id: "u1" }]);
  });

  test.each([
    ["several lines all go in", "a", "b\nc", "ab  \ncd"],
    ["an Enter begins the next point", "- a", "\n\n", "- a\n- d"],
  ])("of what a phone's keyboard types as text, %s", async (_, value, text, expected) => {
    const { body } = await mount({ value });
    await userEvent.keyboard("{End}");
    await cdp().send("Input.insertText", { text });
    await userEvent.keyboard("d");
    await body().toBe(expected);
  });

  test.each([
    ["moving its only point out keeps the one above it", "- раз\n  - два", "{Home}{Backspace}", "- раз\n- два"],
    [
      "below a paragraph it is a list",
      "- раз\n  1. два\n  2. три",
      "{ArrowUp}{ArrowUp}{Home}{Backspace}",
      "раз\n\n1. два\n2. три",
    ],
    [
      "what stood below a point goes with it",
      "- раз\n  - два\n    - три\n  - четыре",
      "{ArrowUp}{ArrowUp}{Home}{Backspace}",
      "- раз\n- два\n  - три\n  - четыре",
    ],
    ["a new point above it is a point", "- раз\n  - два", `{ArrowUp}{End}${NEW_LINE}да`, "- раз\n- да\n  - два"],
  ])("a sublist: %s", async (_, value, keys, expected) => {
    const { body } = await mount({ value });
    await userEvent.keyboard(keys);
    await body().toBe(expected);
  });

  test("a list of another kind, pasted at the end of a sublist, stays below the same point", async () => {
    const { composer, body } = await mount({ value: "1. три\n2. четыре\n\nпять" });
    await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}");
    const list = clip("copy");
    composer.loadSnapshot({ body: "- раз\n  - два", mentions: [] });
    paste(list);
    await body().toBe("- раз\n\n  - два\n\n  1. три\n  2. четыре\n\n  пять");
  });

  test("shortcuts work in the Russian layout", async () => {
    const { body } = await mount({ value: "а" });
    await userEvent.keyboard("{Shift>}{Home}{/Shift}");
    const key = { key: "Ч", code: "KeyX", ctrlKey: true, shiftKey: true, bubbles: true, cancelable: true };
    field.element().dispatchEvent(new KeyboardEvent("keydown", key));
    await body().toBe("~~а~~");
  });

  test("Arrow Up asks for the last message only in a blank field", async () => {
    const { onRequestEditLast } = await mount({ canRequestEditLast: true });
    await userEvent.keyboard(" {ArrowUp}a{ArrowUp}");
    expect(onRequestEditLast).toHaveBeenCalledOnce();
  });

  test("Escape closes the picker, then the toolbar, then the edit", async () => {
    const { onCancelEdit } = await mount({ canCancelEdit: true, mentionEnabled: true, mentionCandidates: MEMBERS });
    await userEvent.keyboard("@");
    await expect.element(picker).toBeVisible();
    await userEvent.keyboard("{Escape}");
    await expect.element(picker).not.toBeInTheDocument();

    await userEvent.keyboard("{Shift>}{Home}{/Shift}");
    await expect.element(toolbar).toBeVisible();
    await userEvent.keyboard("{Escape}");
    await expect.element(toolbar).not.toBeInTheDocument();
    expect(onCancelEdit).not.toHaveBeenCalled();

    await userEvent.keyboard("{Escape}");
    expect(onCancelEdit).toHaveBeenCalledOnce();
  });
});

test("the toolbar is worked by keyboard and by pointer, and the selection survives both", async () => {
  const { body } = await mount({ value: "a bc" });
  await userEvent.keyboard("{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}{Alt>}{F10}{/Alt}");
  await expect.element(page.getByRole("button", { name: "Полужирный" })).toHaveFocus();
  await userEvent.keyboard("{ArrowRight}{Enter}");
  await body().toBe("a *bc*");
  await expect.element(page.getByRole("button", { name: "Курсив" })).toHaveAttribute("aria-pressed", "true");

  await page.getByRole("button", { name: "Полужирный" }).click();
  await body().toBe("a ***bc***");
  await expect.element(field).toHaveFocus();
});

test("Enter sends no half of a name while nobody of the group is known", async () => {
  const { onSubmit, body, rerender } = await mount({ mentionEnabled: true, mentionMembersPending: true });
  await userEvent.keyboard("@o{Enter}");
  expect(onSubmit).not.toHaveBeenCalled();
  await rerender({ mentionCandidates: MEMBERS, mentionMembersPending: false });
  await userEvent.keyboard("{Enter}");
  await body().toMatch(/^@\S+ \S+ $/);
  await rerender({ mentionMembersPending: true });
  await userEvent.keyboard("hi{Enter}");
  expect(onSubmit).toHaveBeenCalledOnce();
});

test("a member is chosen with the arrows and Enter, and deleted as a whole", async () => {
  const host = await mount({ mentionEnabled: true, mentionCandidates: MEMBERS, mentionCandidatesHasMore: true });
  await userEvent.keyboard("hi @o{ArrowDown}{ArrowDown}{Enter}x");
  await expect
    .poll(() => host.composer.getSnapshot())
    .toEqual({ body: "hi @Олег Ли x", mentions: [{ user_id: "u2", label: "Олег Ли", start: 3, end: 11 }] });
  expect(host.onLoadMoreMentionCandidates).toHaveBeenCalledOnce();
  expect(host.onSubmit).not.toHaveBeenCalled();

  await userEvent.keyboard("{Backspace}{Backspace}{Backspace}");
  await expect.poll(() => host.composer.getSnapshot()).toEqual({ body: "hi ", mentions: [] });
});

test("a load is silent and cannot be undone; a replacement is reported and can", async () => {
  const { composer, onChange, rerender, body } = await mount({ value: "first chat" });
  await userEvent.keyboard("!");
  await rerender({ value: "ignored" });
  await body().toBe("first chat!");

  onChange.mockClear();
  await rerender({ value: "\\*b\\*", composerSyncKey: 1 });
  await userEvent.keyboard(UNDO);
  await body().toBe("\\*b\\*");
  expect(onChange).not.toHaveBeenCalled();

  composer.replaceContent({ body: "c", mentions: [] });
  expect(onChange).toHaveBeenCalledExactlyOnceWith({ body: "c", mentions: [] });
  await userEvent.keyboard(UNDO);
  await body().toBe("\\*b\\*");
  expect(onChange).toHaveBeenLastCalledWith({ body: "\\*b\\*", mentions: [] });
});

test("an undo in another field leaves the text alone", async () => {
  undoInPlace();
  const { body } = await mount();
  await userEvent.keyboard("draft");
  const search = document.body.appendChild(document.createElement("input"));
  search.focus();
  await userEvent.keyboard(`a${UNDO}${UNDO}`);
  search.remove();
  await body().toBe("draft");
});

test("what is typed after a spelling was corrected stands right behind the word", async () => {
  const { body } = await mount();
  await userEvent.keyboard("helo you");
  await body().toBe("helo you");
  const startContainer = field.element().querySelector("span")?.firstChild ?? expect.unreachable();
  const word = new StaticRange({ startContainer, startOffset: 0, endContainer: startContainer, endOffset: 4 });
  const dataTransfer = new DataTransfer();
  dataTransfer.setData("text/plain", "hello");
  const correction = { inputType: "insertReplacementText", dataTransfer, targetRanges: [word] };
  field.element().dispatchEvent(new InputEvent("beforeinput", { ...correction, bubbles: true, cancelable: true }));
  await userEvent.keyboard(",");
  await body().toBe("hello, you");
});

describe("pasting", () => {
  const wordItem = (level: number, marker: string, text: string) =>
    `<p style="mso-list:l0 level${level} lfo1"><span style="mso-list:Ignore">${marker}</span>${text}</p>`;

  test.each<[string, string, Record<string, string>, string]>([
    ["Markdown text", "", { "text/plain": "**a**\nb" }, "**a**  \nb"],
    ["Markdown below a title", "", { "text/plain": "План:\n- `a`" }, "План:\n\n- `a`"],
    [
      "a heading right below a line, and a list that leaves its numbers to Markdown",
      "",
      { "text/plain": "Итог\n# План\n1. a\n1. b" },
      "Итог\n\n# План\n\n1. a\n2. b",
    ],
    ["formatted HTML before its text", "", { "text/plain": "**a**", "text/html": "<i>a</i>" }, "*a*"],
    [
      "Markdown in bare HTML",
      "",
      { "text/plain": "**a**", "text/html": '<b style="font-weight:normal">**a**</b>' },
      "**a**",
    ],
    [
      "a spreadsheet's cells",
      "",
      { "text/plain": "#\tЦена\r\n-\t90\r\n", "text/html": "<table><tr><td>#<td>Цена<tr><td>-<td>90</table>" },
      "\\#\tЦена  \n\\-\t90",
    ],
    [
      "a table in a formatted text",
      "",
      { "text/html": "<p>Цены<table><tr><th>Имя<th><p>Цена</p>\n<tr><td><b>Чай</b><br>в<br><td>90</table><p>Итог" },
      "Цены\n\nИмя\tЦена  \n**Чай** в\t90\n\nИтог",
    ],
    [
      "columns under a heading",
      "",
      { "text/html": '<b>Меню</b><br><span style="white-space: break-spaces">Чай   90</span>' },
      "**Меню**  \nЧай   90",
    ],
    ["columns in bare HTML", "", { "text/plain": "Чай   90", "text/html": "<span>Чай   90</span>" }, "Чай   90"],
    [
      "a nested HTML list",
      "",
      { "text/html": "<ol><li>a<ul><li>b</li></ul></li><li>c</li></ol>" },
      "1. a\n   - b\n2. c",
    ],
    [
      "coloured words of an older document",
      "",
      { "text/html": "<p>Сдать <font color=red>до пятницы</font> <b>всем</b>" },
      "Сдать до пятницы **всем**",
    ],
    [
      "words that must not part, and emoji drawn as pictures",
      "",
      { "text/html": '<b>Сдать</b> <nobr>в 5</nobr> <dfn>часов</dfn> <img alt="🎉"> всем' },
      "**Сдать** в 5 часов 🎉 всем",
    ],
    ["a struck price from a message", "", { "text/plain": "500", "text/html": "<del>500</del>" }, "~~500~~"],
    ["a quotation behind a word", "да", { "text/html": "<blockquote><p>a</p><p>b" }, "да\n\n> a  \n> b"],
    ["a phrase into an empty heading", "#", { "text/html": "<p><i>a" }, "# *a*"],
    ["lines of a letter in a list", "- да", { "text/html": "a<div><b>b</b></div>c" }, "- даa  \n  **b**  \n  c"],
    [
      "a heading behind a word, copied with three clicks from above a list",
      "да ",
      { "text/html": '<h1>a</h1><ul>\n<li></li></ul><br class="Apple-interchange-newline">' },
      "да a",
    ],
    [
      "a message's heading and tasks",
      "",
      {
        "text/html":
          '<p class="markdownHeading markdownHeading-2">План</p><ul><li data-checked="true"><p>a</p><ul><li data-checked="false">b',
      },
      "## План\n\n- [x] a\n  - [ ] b",
    ],
    [
      "lines from a code editor",
      "да",
      {
        "text/plain": "a:\n\n  - *b*\n",
        "text/html": '<div style="font-family: Consolas, monospace"><div>a:</div><br><div>  - *b*</div></div>',
      },
      "да\n\n```\na:\n\n  - *b*\n```",
    ],
    [
      "a name from a code editor",
      "да ",
      { "text/plain": "a_b", "text/html": '<div style="font-family: monospace"><div>a_b</div></div>' },
      "да a_b",
    ],
    [
      "a name from a page",
      "да ",
      { "text/plain": "a_b", "text/html": '<code style="font-family: monospace">a_b</code>' },
      "да `a_b`",
    ],
    [
      "Markdown from a code editor",
      "",
      {
        "text/plain": "**a**\nb",
        "text/html": '<div style="font-family: monospace"><div>**a**</div><div>b</div></div>',
        "vscode-editor-data": '{"mode":"markdown"}',
      },
      "**a**  \nb",
    ],
    [
      "lines from a review",
      "",
      {
        "text/plain": "a:\n  *b*",
        "text/html":
          '<div style="font-family: monospace"><b>a:</b></div><div style="font-family: monospace"><i>  *b*</i></div>',
      },
      "```\na:\n  *b*\n```",
    ],
    ["a command behind a backtick", "да \\`", { "text/plain": "ls *.c **b**" }, "да \\`ls \\*.c \\*\\*b\\*\\*"],
    [
      "code behind words and a fence",
      "да \\`\\`\\`",
      { "text/plain": "# a\n\n    b" },
      "да \n\n```\n# a\n\n    b\n```",
    ],
    ["code right behind a fence", "\\`\\`\\`", { "text/plain": "# a\n\n    b" }, "```\n# a\n\n    b\n```"],
    ["anything into code", "```\nx\n```", { "text/plain": "**a**", "text/html": "<i>a</i>" }, "```\nx**a**\n```"],
    [
      "a word processor's list",
      "",
      { "text/html": wordItem(1, "3.", "a") + wordItem(2, "·", "b") + wordItem(1, "4.", "c") },
      "3. a\n   - b\n4. c",
    ],
    [
      "clauses of a contract",
      "",
      { "text/html": wordItem(1, "4.", "a") + wordItem(2, "4.2.", "b") + wordItem(3, "б)", "c") },
      "4. a\n\n4.2. b\n\nб) c",
    ],
  ])("%s", async (_, value, flavours, expected) => {
    const { body } = await mount({ value });
    paste(flavours);
    await body().toBe(expected);
  });

  test("what is typed right after a pasted table stands behind it", async () => {
    const { composer, body } = await mount();
    paste({ "text/html": "<table><tr><td><b>Чай</b><td>90</table>" });
    composer.insertText("а");
    await body().toBe("**Чай**\t90а");
  });

  test.each([
    ["code", "<p>a</p><pre><code>b\nc</code></pre>", NEW_LINE.repeat(3), "a\n\n```\nb\nc\n```\n\nd"],
    ["a quotation", "<p>a</p><blockquote><p>b</p></blockquote>", NEW_LINE, "a\n\n> b\n\nd"],
    ["a list in a quotation", "<blockquote>a<ul><li>b", NEW_LINE.repeat(2), "> a\n>\n> - b\n\nd"],
    ["code in a list", "<ol><li>a<pre>b\nc", NEW_LINE.repeat(3), "1. a\n   ```\n   b\n   c\n   ```\n2. d"],
    ["a headline with its link", "<a href=https://a.ru><h3>a</h3><div>b", "", "[a b](https://a.ru)d"],
  ])("one can write on behind %s", async (_, html, newLines, expected) => {
    const { body } = await mount();
    paste({ "text/html": html });
    await body().toContain("b");
    await userEvent.keyboard(`${newLines}d`);
    await body().toBe(expected);
  });

  test("after Ctrl+Shift+V one paste is plain", async () => {
    const { body } = await mount();
    const key = { key: "V", ctrlKey: true, shiftKey: true, bubbles: true };
    field.element().dispatchEvent(new KeyboardEvent("keydown", key));
    paste({ "text/plain": "*a* ", "text/html": "<i>a</i>" });
    paste({ "text/plain": "*b*" });
    await body().toBe("\\*a\\* *b*");
  });

  test("its own copy keeps a mention", async () => {
    const mention = { user_id: "u1", label: "Оля", start: 0, end: 4 };
    const { composer } = await mount({ value: "@Оля **a**", mentions: [mention] });
    await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}");
    const text = clip("cut");
    await expect.poll(() => composer.getSnapshot().body).toBe("");
    paste(text);
    await expect.poll(() => composer.getSnapshot()).toEqual({ body: "@Оля **a**", mentions: [mention] });
  });
});
