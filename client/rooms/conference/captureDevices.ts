/** With the processing that keeps the room's own loudspeaker out of it. Empty means the system's microphone. */
export function captureRoomMicrophone(deviceId: string, signal: AbortSignal): Promise<MediaStreamTrack> {
  return capture(
    {
      audio: {
        ...(deviceId && { deviceId: { exact: deviceId } }),
        echoCancellation: true,
        noiseSuppression: true,
        autoGainControl: true,
      },
    },
    signal,
  );
}

/** Empty means any camera. */
export function captureUsbCamera(deviceId: string, signal: AbortSignal): Promise<MediaStreamTrack> {
  const device = deviceId && { deviceId: { exact: deviceId } };
  return capture({ video: { ...device, width: 1280, height: 720, frameRate: 25 } }, signal);
}

/** The capture ends with the signal, also when the device opens only afterwards. */
async function capture(request: MediaStreamConstraints, signal: AbortSignal): Promise<MediaStreamTrack> {
  const [track] = (await navigator.mediaDevices.getUserMedia(request)).getTracks();
  if (!track) throw new Error("The device has no track");
  const stop = () => track.stop();
  signal.addEventListener("abort", stop);
  if (signal.aborted) {
    stop();
    throw signal.reason;
  }
  return track;
}
