export function unreadBadgeLabel(count: number): string {
  return count <= 0 ? "" : count > 99 ? "99+" : String(count);
}
