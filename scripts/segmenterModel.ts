import { Builder, ByteBuffer } from "flatbuffers";

type Fields = Record<number, number>;

// Field numbers of the model's root table.
const [VERSION, OPERATORS, SUBGRAPHS, BUFFERS, METADATA] = [0, 1, 2, 4, 6];
const NORMALIZATION = 1;

/** The published model does not say how to scale its pixels, and the runtime refuses it for that. The weights stay. */
export function withInputScale(model: Uint8Array): Uint8Array {
  const old = new ByteBuffer(model);
  /* oxlint-disable no-underscore-dangle */
  const root = old.__indirect(0);
  const field = (number: number) => root + old.__offset(root, 4 + 2 * number);

  // A flatbuffer is built from its end. The old file goes in whole, and a new root before it points into it.
  const file = new Builder(model.length + 4096);
  file.prep(16, model.length);
  const start = file.createByteVector(model) - 4;
  const kept = (position: number) => start - old.__indirect(position);

  const first = old.__vector(field(BUFFERS));
  const buffers = Array.from({ length: old.__vector_len(field(BUFFERS)) }, (_, index) => kept(first + 4 * index));
  /* oxlint-enable no-underscore-dangle */
  const entry = table(file, { 0: file.createString("TFLITE_METADATA") }, { 1: buffers.length });
  buffers.push(table(file, { 0: file.createByteVector(metadata()) }));
  const parts = {
    [OPERATORS]: kept(field(OPERATORS)),
    [SUBGRAPHS]: kept(field(SUBGRAPHS)),
    [BUFFERS]: list(file, buffers),
    [METADATA]: list(file, [entry]),
  };
  file.finish(table(file, parts, { [VERSION]: old.readInt32(field(VERSION)) }), "TFL3");
  return file.asUint8Array();
}

/** One subgraph whose one input is normalised with mean 0 and deviation 255. */
function metadata(): Uint8Array {
  const file = new Builder();
  const scale = table(file, { 0: oneFloat(file, 0), 1: oneFloat(file, 255) });
  const step = table(file, { 1: scale }, { 0: NORMALIZATION });
  const input = table(file, { 4: list(file, [step]) });
  const subgraph = table(file, { 2: list(file, [input]), 3: list(file, [table(file, {})]) });
  file.finish(table(file, { 3: list(file, [subgraph]) }), "M001");
  return file.asUint8Array();
}

function table(file: Builder, offsets: Fields, numbers: Fields = {}): number {
  file.startObject(8);
  for (const [number, offset] of Object.entries(offsets)) file.addFieldOffset(Number(number), offset, 0);
  for (const [number, value] of Object.entries(numbers)) file.addFieldInt32(Number(number), value, 0);
  return file.endObject();
}

function list(file: Builder, offsets: number[]): number {
  file.startVector(4, offsets.length, 4);
  for (const offset of offsets.toReversed()) file.addOffset(offset);
  return file.endVector();
}

function oneFloat(file: Builder, value: number): number {
  file.startVector(4, 1, 4);
  file.addFloat32(value);
  return file.endVector();
}
