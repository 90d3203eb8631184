import { Banner } from "../../../look/status/Banner.tsx";

/** Stands above everything, while the button that was pressed may be far below. */
export function FailureBanner({ text }: { text: string }) {
  return (
    <Banner ref={bringIntoView} variant="danger">
      {text}
    </Banner>
  );
}

function bringIntoView(banner: HTMLElement | null): void {
  // Not to the nearest edge, which lies under a heading that stays in place.
  banner?.scrollIntoView({ behavior: "smooth", block: "center" });
}
