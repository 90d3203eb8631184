import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { stubServer } from "../../core/testing/stubServer.ts";
import { AppContext } from "../../runtime/context.ts";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { holdSession } from "../../session/lifecycle/heldSession.ts";
import { createSessionHandlers } from "../../session/sessionHandlers.ts";
import { ANNA, createScriptedServer } from "../../session/testing/scriptedServer.ts";
import { RecapChatCard } from "./RecapChatCard.tsx";

test("the card of a Markdown file takes over from another one of that file", async () => {
  const app = createAppRuntime([{ handlers: { session: createSessionHandlers } }]);
  holdSession(app, createScriptedServer().session(ANNA));
  const server = stubServer();
  const thread = (key: string) => (
    <AppContext value={app}>
      <RecapChatCard
        key={key}
        attachment={{
          id: "file",
          kind: "file",
          filename: "Тираж.md",
          mime_type: "text/markdown",
          size_bytes: 1,
          url: "",
        }}
        sourceRevision=""
        assetToken=""
        onOpen={() => {}}
        onOpenPlain={() => {}}
      >
        Тираж.md
      </RecapChatCard>
    </AppContext>
  );
  const { rerender } = await render(thread("before"));
  (await server.next()).answer({}, { status: 404 });
  await rerender(thread("after"));
  (await server.next()).answer({}, { status: 404 });
  await expect.element(page.getByText("Тираж.md")).toBeVisible();
  expect(server.requests).toHaveLength(2);
});
