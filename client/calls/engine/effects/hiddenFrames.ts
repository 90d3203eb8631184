// A hidden page gets no frames, and the main window is hidden behind the compact call window. The host ticks instead.
import { isDesktop, subscribeDesktopEvents } from "../../../core/desktop/bridge.ts";

interface RenderingProcessor {
  init(options: { element?: HTMLMediaElement }): Promise<void>;
}

interface QueuedFrame {
  run: FrameRequestCallback;
  /** Takes back what was asked of the page. */
  withdraw(): void;
}

const queue = new Map<number, QueuedFrame>();
const routedCallbacks = new WeakSet<FrameRequestCallback>();
const patchedElements = new WeakSet<HTMLVideoElement>();
/** Counts down, so that no id is one of the page's own. */
let lastQueueId = 0;
let renderLoopDepth = 0;
let installed = false;

/** Only this processor's frames follow the host's ticks. Does nothing in a browser. */
export function keepRenderingWhileHidden(processor: RenderingProcessor): void {
  if (!isDesktop()) return;
  installHiddenFrameScheduler();

  const init = processor.init.bind(processor);
  processor.init = (options) => {
    if (options.element instanceof HTMLVideoElement) patchVideoFrameCallbacks(options.element);
    return init(options);
  };

  const startRenderLoop: unknown = Reflect.get(processor, "startRenderLoop");
  if (typeof startRenderLoop !== "function") return;
  Reflect.set(processor, "startRenderLoop", () => {
    renderLoopDepth++;
    try {
      startRenderLoop.call(processor);
    } finally {
      renderLoopDepth--;
    }
  });
}

function installHiddenFrameScheduler(): void {
  if (installed) return;
  installed = true;
  const request = requestAnimationFrame.bind(globalThis);
  const cancel = cancelAnimationFrame.bind(globalThis);

  globalThis.requestAnimationFrame = (callback) => {
    if (renderLoopDepth === 0 && !routedCallbacks.has(callback)) return request(callback);
    routedCallbacks.add(callback);
    const handle = request((timestamp) => queue.delete(id) && callback(timestamp));
    const id = enqueueFrameCallback({ run: callback, withdraw: () => cancel(handle) });
    return id;
  };
  globalThis.cancelAnimationFrame = (id) => void (cancelQueuedFrame(id) || cancel(id));

  subscribeDesktopEvents((event) => {
    if (event.channel === "call-frame-tick") flushFrameQueue(event.payload?.timestamp);
  });
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState !== "hidden") flushFrameQueue();
  });
}

function patchVideoFrameCallbacks(video: HTMLVideoElement): void {
  if (patchedElements.has(video) || !video.requestVideoFrameCallback) return;
  patchedElements.add(video);
  const request = video.requestVideoFrameCallback.bind(video);
  const cancel = video.cancelVideoFrameCallback.bind(video);

  video.requestVideoFrameCallback = (callback) => {
    const handle = request((timestamp, metadata) => queue.delete(id) && callback(timestamp, metadata));
    const id = enqueueFrameCallback({
      run: (timestamp) =>
        callback(timestamp, {
          expectedDisplayTime: timestamp,
          presentationTime: timestamp,
          width: video.videoWidth,
          height: video.videoHeight,
          mediaTime: video.currentTime,
          presentedFrames: 0,
          processingDuration: 0,
        }),
      withdraw: () => cancel(handle),
    });
    return id;
  };
  video.cancelVideoFrameCallback = (id) => void (cancelQueuedFrame(id) || cancel(id));
}

function enqueueFrameCallback(frame: QueuedFrame): number {
  queue.set(--lastQueueId, frame);
  return lastQueueId;
}

function cancelQueuedFrame(id: number): boolean {
  queue.get(id)?.withdraw();
  return queue.delete(id);
}

/** What is asked for meanwhile waits for the next flush. */
function flushFrameQueue(timestamp = performance.now()): void {
  for (const [id, { run }] of Array.from(queue)) {
    try {
      if (cancelQueuedFrame(id)) run(timestamp);
    } catch (error) {
      reportError(error);
    }
  }
}
