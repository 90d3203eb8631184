import { encodeRingtoneWav, RINGTONE_MAX_SECONDS, RINGTONE_SAMPLE_RATE } from "./ringtoneWav.ts";

const MAX_SOURCE_BYTES = 5 * 1024 * 1024;

/** Turns an MP3 or any common WAV into the one form that ringtones have. Fails with a sentence for the user. */
export async function prepareRingtoneFile(file: File): Promise<File> {
  if (!/\.(mp3|wav)$/i.test(file.name) || file.size === 0 || file.size > MAX_SOURCE_BYTES) {
    throw new Error("Выберите MP3 или WAV до 5 МиБ и 30 секунд.");
  }
  const sound = await decodeSound(file).catch((cause: unknown) => {
    throw new Error("Не удалось открыть аудиофайл. Выберите другой MP3 или WAV.", { cause });
  });
  if (!(sound.duration > 0 && sound.duration <= RINGTONE_MAX_SECONDS)) {
    throw new Error("Мелодия должна быть не длиннее 30 секунд.");
  }
  return new File([encodeRingtoneWav(await mixToMono(sound))], "ringtone.wav", { type: "audio/wav" });
}

/** Decoding also resamples, to the rate of the context. */
async function decodeSound(file: File): Promise<AudioBuffer> {
  const content = await file.arrayBuffer();
  if (!looksLikeWavOrMp3(new Uint8Array(content))) throw new Error("Neither WAV nor MP3");
  return new OfflineAudioContext(1, 1, RINGTONE_SAMPLE_RATE).decodeAudioData(content);
}

function looksLikeWavOrMp3(bytes: Uint8Array): boolean {
  const [first, second = 0] = bytes;
  const startsWithLayer3Frame = first === 0xff && (second & 0xe6) === 0xe2 && (second & 0x18) !== 0x08;
  return startsWithLayer3Frame || /^(RIFF.{4}WAVE|ID3)/s.test(String.fromCharCode(...bytes.subarray(0, 12)));
}

async function mixToMono(buffer: AudioBuffer): Promise<Float32Array> {
  const context = new OfflineAudioContext(1, buffer.length, RINGTONE_SAMPLE_RATE);
  const source = new AudioBufferSourceNode(context, { buffer });
  source.connect(context.destination);
  source.start();
  return (await context.startRendering()).getChannelData(0);
}
