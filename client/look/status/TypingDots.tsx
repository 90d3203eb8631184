export function TypingDots() {
  return (
    <span className="typingDots" aria-hidden>
      <i />
      <i />
      <i />
    </span>
  );
}
