import { TextButton } from "../controls/Button.tsx";
import { Banner } from "../status/Banner.tsx";
import { Spinner } from "../status/Spinner.tsx";

interface SectionStatusProps {
  waitingText: string;
  /** Empty while the section is loading. */
  error: string;
  retryLabel: string;
  onRetry: () => void;
}

/** Stands in for a section whose data is not there. */
export function SectionStatus({ waitingText, error, retryLabel, onRetry }: SectionStatusProps) {
  return error ? (
    <Banner variant="danger" action={<TextButton onClick={() => onRetry()}>{retryLabel}</TextButton>}>
      {error}
    </Banner>
  ) : (
    <p className="banner" role="status">
      <Spinner />
      {waitingText}
    </p>
  );
}
