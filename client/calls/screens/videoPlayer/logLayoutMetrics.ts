/** For reports of a picture that does not fill the display. At most once a frame, until the returned function is called. */
export function logLayoutMetrics(video: HTMLVideoElement): () => void {
  let frame = 0;
  const schedule = (reason: string) => () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() =>
      console.info("[desktop-video-player] layout metrics", JSON.stringify({ reason, ...measure(video) })),
    );
  };
  const listening = new AbortController();
  const observer = new ResizeObserver(schedule("video-resize"));
  video.addEventListener("loadedmetadata", schedule("loadedmetadata"), listening);
  window.addEventListener("resize", schedule("window-resize"), listening);
  observer.observe(video);
  schedule("mounted")();
  return () => {
    listening.abort();
    observer.disconnect();
    cancelAnimationFrame(frame);
  };
}

function measure(video: HTMLVideoElement) {
  const { left, top, width, height } = video.getBoundingClientRect();
  const { clientWidth, clientHeight } = document.documentElement;
  return {
    devicePixelRatio,
    viewportWidth: visualViewport?.width ?? innerWidth,
    viewportHeight: visualViewport?.height ?? innerHeight,
    innerWidth,
    innerHeight,
    clientWidth,
    clientHeight,
    videoWidth: video.videoWidth,
    videoHeight: video.videoHeight,
    rendered: { left, top, width, height },
  };
}
