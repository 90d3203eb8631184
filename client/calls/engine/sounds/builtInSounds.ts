// Both are played in a loop: each file holds one whole cadence, the pause included.
export const defaultRingtoneUrl = new URL("../../../../resources/sounds/ringtone.wav", import.meta.url).href;
export const ringbackUrl = new URL("../../../../resources/sounds/ringback.wav", import.meta.url).href;
