/** Without a label it is decoration beside a text that says what is going on. */
export function Spinner({ label }: { label?: string }) {
  return label ? <i className="spinner" role="img" aria-label={label} /> : <i className="spinner" aria-hidden />;
}
