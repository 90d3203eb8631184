/*
 * Holds the bytes of a PNG and reads its size from the header, without decoding pixels. A path
 * that does not exist becomes an empty buffer, which the constructor treats like any other input
 * that is not PNG: no bytes, and a size of 0 by 0.
 */
import type { Size } from "electron";
import { existsSync, readFileSync } from "node:fs";

const PNG_SIGNATURE = "89504e470d0a1a0a";

/** Knows PNG files only, and of those only the size: anything else is an empty image. */
class NativeImage {
  readonly #png: Buffer;
  #size: Size;
  readonly #scaleFactors: number[];

  constructor(bytes: Buffer, scaleFactor = 1) {
    const isPng = bytes.length >= 24 && bytes.toString("hex", 0, 8) === PNG_SIGNATURE;
    // Width and height are big-endian 32-bit numbers at bytes 16 and 20, hence the minimum of 24
    // bytes. 64 pixels at a scale factor of 2 count as 32.
    const side = (offset: number) => (isPng ? bytes.readUInt32BE(offset) / scaleFactor : 0);
    this.#png = isPng ? bytes : Buffer.alloc(0);
    this.#size = { width: side(16), height: side(20) };
    this.#scaleFactors = [scaleFactor];
  }

  isEmpty = () => this.#png.length === 0;
  getSize = () => this.#size;
  getScaleFactors = () => this.#scaleFactors;
  toPNG = () => this.#png;
  toDataURL = () => `data:image/png;base64,${this.#png.toString("base64")}`;

  /**
   * Changes only the reported size. The pixels stay the same, and the scale factors start again at
   * 1.
   */
  resize(size: Size): NativeImage {
    const resized = new NativeImage(this.#png);
    resized.#size = size;
    return resized;
  }

  addRepresentation({ scaleFactor }: { scaleFactor: number }): void {
    this.#scaleFactors.push(scaleFactor);
  }

  setTemplateImage(): void {}
}

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (bytes: Buffer, options?: { scaleFactor: number }) => new NativeImage(bytes, options?.scaleFactor),
  createFromPath: (path: string) => new NativeImage(existsSync(path) ? readFileSync(path) : Buffer.alloc(0)),
};
