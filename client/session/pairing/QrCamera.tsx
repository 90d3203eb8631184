import { useEffect, useEffectEvent, useRef } from "react";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";

declare const BarcodeDetector: new (options: { formats: string[] }) => {
  detect(source: HTMLVideoElement): Promise<{ rawValue: string }[]>;
};

const SCAN_MS = 300;

export function canScanQr(): boolean {
  return typeof BarcodeDetector === "function" && Boolean(navigator.mediaDevices?.getUserMedia);
}

/** The camera runs while this is mounted, until it has seen a code. */
export function QrCamera({ onScan, onUnavailable }: { onScan(text: string): void; onUnavailable(): void }) {
  const video = useRef<HTMLVideoElement>(null);
  const scanned = useEffectEvent(onScan);
  const failed = useEffectEvent(onUnavailable);

  useEffect(() => {
    if (!video.current) return;
    const stop = new AbortController();
    scan(video.current, stop.signal).then(
      (text) => stop.signal.aborted || scanned(text),
      () => stop.signal.aborted || failed(),
    );
    return () => stop.abort();
  }, []);

  return <video ref={video} className="pairingCamera" aria-label="Камера для QR-кода" autoPlay muted playsInline />;
}

async function scan(video: HTMLVideoElement, signal: AbortSignal): Promise<string> {
  const detector = new BarcodeDetector({ formats: ["qr_code"] });
  const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: "environment" }, audio: false });
  try {
    video.srcObject = stream;
    for (;;) {
      await abortableDelay(SCAN_MS, signal);
      // Detection fails until the first frame has come.
      const [code] = await detector.detect(video).catch(() => []);
      if (code?.rawValue) return code.rawValue;
    }
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}
