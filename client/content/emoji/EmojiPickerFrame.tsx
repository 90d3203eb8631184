import { classNames } from "../../look/classNames.ts";
import { Popover, type PopoverProps } from "../../look/overlays/Popover.tsx";
import "./picker.css";

/** One size for every mode and every search, so that nothing jumps under the pointer. */
export function EmojiPickerFrame({ className, ...popover }: PopoverProps) {
  // On a touch screen the keyboard of a focused search would cover the emoji.
  const initialFocus = matchMedia("(pointer: coarse)").matches ? ":scope" : undefined;
  return <Popover className={classNames("picker", className)} align="end" initialFocus={initialFocus} {...popover} />;
}
