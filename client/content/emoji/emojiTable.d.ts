/** Made by `scripts/emojiTable.ts` when the client is built. */
declare module "virtual:emoji-table" {
  export const table: readonly import("../../records/emoji.ts").EmojiCategory[];
}
