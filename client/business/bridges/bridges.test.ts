import { expect, test } from "vitest";
import { BANK_SPACE_ID } from "../../../platform/messenger/sample/groupScripts.ts";
import { QUEUES, RESOLVED } from "../../../platform/messenger/resources/clientService/sampleQueues.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import { archiveFor, bridgeFormOf, bridgeSettings, validateBridgeForm, type BridgeForm } from "./bridgeFormRules.ts";

const FORM: BridgeForm = {
  ...bridgeFormOf(undefined, []),
  queue: { id: QUEUES.support.id, title: "" },
  archive: { id: RESOLVED.id, title: "" },
};
const CRAFTTALK: Partial<BridgeForm> = {
  provider: "crafttalk",
  webhookUrl: "https://crafttalk.example/in",
  webhookToken: "секрет",
};

test("only what a channel needs is sent, and an empty secret keeps the stored one", () => {
  const sent = (change: Partial<BridgeForm>) => bridgeSettings({ ...FORM, ...change }, "очередь");
  expect(sent({ title: " ", botToken: " " })).toEqual({
    routing_mode: "public_space_group",
    default_space_folder_id: "очередь",
  });
  expect(sent(CRAFTTALK)).toMatchObject({ secret_values: { webhook_token: "секрет" } });
  const sip = { provider: "sip", source: "trunk:7", extension: "200", botToken: "чужой" } as const;
  expect(sent({ ...sip, anyExtension: true }).config).toEqual({
    sip_account_id: "",
    sip_trunk_id: "7",
    match_any_did: "true",
    did_or_extension: "",
  });
  expect(sent(sip)).toMatchObject({
    secret_values: undefined,
    config: { match_any_did: "", did_or_extension: "200" },
  });
});

test("a queue comes with its own archive, or none; a folder that is no queue yet takes the one that is picked", () => {
  const pick = (id: string) => ({ id, title: "" });
  const queues = ["Архив", ""].map((archive) => ({
    folder: { folder: { id: `очередь ${archive}`, space_id: BANK_SPACE_ID, title: "" } },
    settings: { space_folder_id: `очередь ${archive}`, enabled: true, resolved_archive_folder_id: archive },
  }));
  const archives = ["очередь Архив", "очередь ", "папка", "прежний"].map(
    (id) => archiveFor(pick(id), pick("прежний"), queues).id,
  );
  expect(archives).toEqual(["Архив", "", "прежний", ""]);
});

test.each<[Partial<BridgeForm>, string | null]>([
  [{}, null],
  [{ ...CRAFTTALK, archive: { id: "", title: "" } }, null],
  [{ archive: { id: "", title: "" } }, "Выберите папку для обработанных обращений"],
  [{ ...CRAFTTALK, webhookToken: " " }, "Укажите Webhook token CraftTalk"],
  [{ provider: "sip" }, "Выберите источник звонка"],
  [{ provider: "sip", source: "trunk:7" }, "Укажите добавочный номер"],
  [{ queue: { id: "strict", title: "" } }, "должна быть видна всем участникам"],
  [{ archive: FORM.queue }, "должна отличаться от очереди"],
  [{ queue: { id: "__create_space_folder__", title: " " } }, "Введите название новой папки очереди"],
])("%o: %s", (change, complaint) => {
  const strict: SpaceFolder = {
    folder: { id: "strict", space_id: BANK_SPACE_ID, title: "Тихая", visibility: "strict_members" },
  };
  const validate = () => validateBridgeForm({ ...FORM, ...change }, [strict], true);
  if (complaint) expect(validate).toThrow(complaint);
  else expect(validate).not.toThrow();
});
