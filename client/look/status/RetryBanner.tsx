import type { ComponentProps } from "react";
import { TextButton } from "../controls/Button.tsx";
import { Banner } from "./Banner.tsx";

interface RetryBannerProps extends Omit<ComponentProps<typeof Banner>, "action"> {
  retryLabel?: string;
  onRetry: () => void;
}

/** Tells of a failure that another attempt may mend. */
export function RetryBanner({ retryLabel = "Повторить", onRetry, ...banner }: RetryBannerProps) {
  return (
    <Banner variant="danger" action={<TextButton onClick={() => onRetry()}>{retryLabel}</TextButton>} {...banner} />
  );
}
