export interface PictureSize {
  width: number;
  height: number;
}

const EXIF_ORIENTATION = 0x0112;

/** The size at which a PNG, GIF, WebP, JPEG, AVIF, BMP, MP4 or MOV is shown, from its header. Nothing for other bytes. */
export function pictureSize(bytes: Uint8Array): PictureSize | undefined {
  try {
    const size = sizeInHeader(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length));
    return size && size.width > 0 && size.height > 0 ? size : undefined;
  } catch (error) {
    // The header was cut short.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

function sizeInHeader(data: Buffer): PictureSize | undefined {
  const start = data.toString("latin1", 0, 16);
  if (start.startsWith("\x89PNG")) return { width: data.readUInt32BE(16), height: data.readUInt32BE(20) };
  if (start.startsWith("GIF8")) return { width: data.readUInt16LE(6), height: data.readUInt16LE(8) };
  if (start.startsWith("\xff\xd8")) return jpegSize(data);
  // A BMP that begins with its upper row says so with a height below zero.
  if (start.startsWith("BM")) return { width: data.readInt32LE(18), height: Math.abs(data.readInt32LE(22)) };
  if (start.startsWith("ftyp", 4)) {
    const brands = data.subarray(8, data.readUInt32BE(0));
    return brands.includes("avi") ? avifSize(data) : videoSize(data);
  }
  switch (start.startsWith("RIFF") && start.slice(8)) {
    case "WEBPVP8 ":
      return { width: data.readUInt16LE(26) & 0x3fff, height: data.readUInt16LE(28) & 0x3fff };
    case "WEBPVP8L":
      return { width: (data.readUInt32LE(21) & 0x3fff) + 1, height: ((data.readUInt32LE(21) >> 14) & 0x3fff) + 1 };
    case "WEBPVP8X":
      return { width: data.readUIntLE(24, 3) + 1, height: data.readUIntLE(27, 3) + 1 };
    default:
      return undefined;
  }
}

function jpegSize(data: Buffer): PictureSize | undefined {
  let onItsSide = false;
  for (let at = 2; data.readUInt8(at) === 0xff; at += 2 + data.readUInt16BE(at + 2)) {
    const marker = data.readUInt8(at + 1);
    if (marker === 0xe1 && data.toString("latin1", at + 4, at + 8) === "Exif") {
      onItsSide = orientation(data.subarray(at + 10)) >= 5;
    } else if (marker >= 0xc0 && marker <= 0xc2) {
      const [height, width] = [data.readUInt16BE(at + 5), data.readUInt16BE(at + 7)];
      return onItsSide ? { width: height, height: width } : { width, height };
    }
  }
  return undefined;
}

/** Phones store the sensor's pixels, and say here how the phone was held. */
function orientation(exif: Buffer): number {
  const view = new DataView(exif.buffer, exif.byteOffset, exif.length);
  const littleEndian = exif.toString("latin1", 0, 2) === "II";
  const directory = view.getUint32(4, littleEndian);
  for (let index = 0; index < view.getUint16(directory, littleEndian); index++) {
    const entry = directory + 2 + index * 12;
    if (view.getUint16(entry, littleEndian) === EXIF_ORIENTATION) return view.getUint16(entry + 8, littleEndian);
  }
  return 1;
}

/** The largest size is the picture's. It may be put together from tiles, which have theirs. */
function avifSize(data: Buffer): PictureSize {
  let largest = { width: 0, height: 0 };
  for (let at = data.indexOf("ispe"); at > 0; at = data.indexOf("ispe", at + 4)) {
    const size = { width: data.readUInt32BE(at + 8), height: data.readUInt32BE(at + 12) };
    if (size.width * size.height > largest.width * largest.height) largest = size;
  }
  return largest;
}

/** The first track with a size is the picture. */
function videoSize(data: Buffer): PictureSize | undefined {
  for (let at = data.indexOf("tkhd"); at > 0; at = data.indexOf("tkhd", at + 4)) {
    const end = at - 4 + data.readUInt32BE(at - 4);
    const [width, height] = [data.readUInt16BE(end - 8), data.readUInt16BE(end - 4)];
    // A phone that was held upright films on its side, and says so at the head of this matrix.
    if (width > 0) return data.readInt32BE(end - 44) === 0 ? { width: height, height: width } : { width, height };
  }
  return undefined;
}
