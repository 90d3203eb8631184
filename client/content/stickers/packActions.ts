import { serverNow } from "../../../shared/serverClock.ts";
import {
  apiAddStickerPack,
  apiImportStickerPack,
  apiListStickerPacks,
  apiRemoveStickerPack,
  type StickerOwner,
} from "../../core/endpoints/stickers.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { StickerPack } from "../../records/stickerPack.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { buildLargeEmojiPacks } from "./largeEmoji.ts";
import { findAddedPack, withOwnersOf, withoutSpace } from "./packRules.ts";
import { stickerPicker, type StickerPickerState } from "./stickerPicker.ts";

type Change = Partial<StickerPickerState>;

interface PackOperation<Reply> {
  running: Change;
  ended: Change;
  failureText: string;
  request(token: string): Promise<Reply>;
  apply(state: StickerPickerState, reply: Reply): Change;
}

/** When it fails, or lists nothing, the packs stay as they are. */
export async function loadStickerPacks(app: AppRuntime, spaceId: string | undefined, signal: AbortSignal) {
  const picker = app.slice(stickerPicker);
  const login = currentLogin(app);
  if (!login) return;
  const before = picker.get().packs;
  try {
    const { packs, manageable_spaces } = await apiListStickerPacks(login.accessToken, spaceId);
    if (signal.aborted || !login.isCurrent()) return;
    picker.set({ manageableSpaces: manageable_spaces ?? [] });
    // After an import or a removal that ended meanwhile, this list is the older one.
    if (packs?.length && picker.get().packs === before) picker.set({ packs });
  } catch (error) {
    console.warn("[stickers] packs were not read", error);
    if (!signal.aborted && login.isCurrent()) picker.set({ message: "Каталог стикеров загружен локально." });
  }
}

export async function importStickerPack(app: AppRuntime, reference: string, owner: StickerOwner): Promise<void> {
  const packRef = reference.trim();
  if (!packRef || app.slice(stickerPicker).get().runningImport) return;
  await operate(app, {
    running: { runningImport: { packRef, scope: owner.scope, startedAt: serverNow() } },
    ended: { runningImport: null },
    failureText: "Не удалось импортировать пак",
    async request(token) {
      try {
        return await apiImportStickerPack(token, packRef, owner);
      } catch (error) {
        // The server finishes a long import although nobody waits for its answer any more.
        const { packs = [] } = await apiListStickerPacks(token, owner.spaceId).catch(() => ({ packs: [] }));
        const pack = findAddedPack(packs, packRef, owner);
        if (!pack) throw error;
        return { pack };
      }
    },
    apply({ packs, importField }, { pack }) {
      const held = packs.find(({ id }) => id === pack.id);
      return {
        packs: [withOwnersOf(pack, held), ...packs.filter((other) => other !== held)],
        selectedPackId: pack.id,
        importField: importField.trim() === packRef ? "" : importField,
        stickerQuery: "",
        isCatalogOpen: false,
        mode: "sticker",
      };
    },
  });
}

export function addStickerPackToSpace(app: AppRuntime, packId: string, spaceId: string): Promise<void> {
  return operate(app, {
    running: { isSpaceBusy: true },
    ended: { isSpaceBusy: false },
    failureText: "Не удалось добавить пак в пространство",
    request: (token) => apiAddStickerPack(token, packId, { scope: "space", spaceId }),
    apply: (state, reply) =>
      changePack(state, packId, (pack) =>
        withOwnersOf(withOwnersOf(pack, reply.pack), { scopes: ["space"], space_ids: [spaceId] }),
      ),
  });
}

export function removeStickerPackFromSpace(app: AppRuntime, packId: string, spaceId: string): Promise<void> {
  return operate(app, {
    running: { isSpaceBusy: true },
    ended: { isSpaceBusy: false },
    failureText: "Не удалось убрать пак из пространства",
    request: (token) => apiRemoveStickerPack(token, packId, { scope: "space", spaceId }),
    apply: (state) => changePack(state, packId, (pack) => withoutSpace(pack, spaceId)),
  });
}

export function removeStickerPackFromMine(app: AppRuntime, packId: string): Promise<void> {
  return operate(app, {
    running: { isRemoving: true },
    ended: { isRemoving: false },
    failureText: "Не удалось убрать пак из моих стикеров",
    request: (token) => apiRemoveStickerPack(token, packId, { scope: "user" }),
    apply: (state) =>
      changePack(state, packId, (pack) => ({ ...pack, scopes: pack.scopes?.filter((scope) => scope !== "user") })),
  });
}

/** The pack goes when it is left without an owner. The built-in one never had any, and comes back for the last. */
function changePack({ packs }: StickerPickerState, packId: string, change: (pack: StickerPack) => StickerPack): Change {
  const changed = packs.map((pack) => (pack.id === packId ? change(pack) : pack));
  const left = changed.filter(({ id, scopes }) => id !== packId || scopes?.length);
  return { packs: left.length > 0 ? left : buildLargeEmojiPacks() };
}

async function operate<Reply>(app: AppRuntime, operation: PackOperation<Reply>): Promise<void> {
  const picker = app.slice(stickerPicker);
  const { account } = app;
  const login = currentLogin(app);
  if (!login) return;
  picker.set({ ...operation.running, message: "" });
  try {
    const reply = await operation.request(login.accessToken);
    if (login.isCurrent()) picker.set(operation.apply(picker.get(), reply));
  } catch (error) {
    if (login.isCurrent()) picker.set({ message: describeFailure(error, operation.failureText) });
  } finally {
    // Also when the session was refused: its recovery finds this state again.
    if (app.account === account) picker.set(operation.ended);
  }
}
