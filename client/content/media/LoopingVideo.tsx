import type { ComponentProps } from "react";

/** Silent. Out of sight, browsers let such a video rest. The desktop, where media may start unasked, would not. */
export function LoopingVideo(props: ComponentProps<"video">) {
  return <video ref={playInSight} autoPlay loop muted playsInline {...props} />;
}

function playInSight(video: HTMLVideoElement): () => void {
  const sight = new IntersectionObserver((changes) => {
    if (changes.at(-1)?.isIntersecting) video.play().catch(() => {});
    else video.pause();
  });
  sight.observe(video);
  return () => sight.disconnect();
}
