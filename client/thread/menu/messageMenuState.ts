export interface MessageMenuState {
  readonly messageId: string;
  readonly x: number;
  readonly y: number;
  /** What the user had selected inside this message when the menu opened. */
  readonly selectedText: string;
  /** The emoji of the reaction that was pressed, if one was. */
  readonly reaction?: string;
}
