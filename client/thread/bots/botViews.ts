import "./bots.css";

export { BotCommandMenu } from "./BotCommandMenu.tsx";
export { BotFormattedText } from "./BotFormattedText.tsx";
export { BotInlineKeyboard } from "./BotInlineKeyboard.tsx";
export { BotReplyKeyboard } from "./BotReplyKeyboard.tsx";
