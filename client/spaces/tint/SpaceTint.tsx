import { useEffect } from "react";
import { computeSpaceTint } from "./tintRules.ts";
import "./SpaceTint.css";

const SIDE = 32;
const PROPERTY = "--space-colour";
const colours = new Map<string, Promise<string>>();

/** While it is mounted, the top of the sidebar takes a little of this picture's colour. */
export function SpaceTint({ src }: { src: string }) {
  useEffect(() => {
    const style = document.querySelector<HTMLElement>(".sidebar")?.style;
    const colour = colours.get(src) ?? readColour(src);
    colours.set(src, colour);
    let wanted = true;
    void colour.then((found) => wanted && style?.setProperty(PROPERTY, found));
    return () => {
      wanted = false;
      style?.removeProperty(PROPERTY);
    };
  }, [src]);
  return null;
}

async function readColour(src: string): Promise<string> {
  try {
    const image = Object.assign(new Image(), { crossOrigin: "anonymous", src });
    await image.decode();
    const context = new OffscreenCanvas(SIDE, SIDE).getContext("2d", { willReadFrequently: true });
    context?.drawImage(image, 0, 0, SIDE, SIDE);
    return computeSpaceTint(context?.getImageData(0, 0, SIDE, SIDE).data ?? []);
  } catch (error) {
    console.warn("[spaces] the photo gave no tint", error);
    return "";
  }
}
