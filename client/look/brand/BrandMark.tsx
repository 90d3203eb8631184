import markUrl from "./velmo-mark.svg";

export function BrandMark({ size = 32, className }: { size?: number; className?: string }) {
  return <img className={className} src={markUrl} alt="" width={size} height={size} draggable={false} />;
}
