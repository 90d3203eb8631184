/** The heart carries U+FE0F: without it, it is another reaction to the server. */
export const quickReactions = ["👍", "\u2764\uFE0F", "🔥", "😂", "😮", "😢", "🙏", "👎"] as const;
