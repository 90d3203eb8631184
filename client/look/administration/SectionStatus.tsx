import { RetryBanner } from "../status/RetryBanner.tsx";
import { Spinner } from "../status/Spinner.tsx";

interface SectionStatusProps {
  waitingText: string;
  /** Empty while the section is loading. */
  error: string;
  retryLabel?: string;
  onRetry: () => void;
}

/** Stands in for a section whose data is not there. */
export function SectionStatus({ waitingText, error, retryLabel, onRetry }: SectionStatusProps) {
  return error ? (
    <RetryBanner retryLabel={retryLabel} onRetry={onRetry}>
      {error}
    </RetryBanner>
  ) : (
    <p className="banner" role="status">
      <Spinner />
      {waitingText}
    </p>
  );
}
