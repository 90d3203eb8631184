import markUrl from "./velmo-mark.svg";

export function BrandMark({ size = 32 }: { size?: number }) {
  return <img src={markUrl} alt="" width={size} height={size} draggable={false} />;
}
