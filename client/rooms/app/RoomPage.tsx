import { type ReactNode, useLayoutEffect } from "react";
import { BrandMark } from "../../look/brand/BrandMark.tsx";
import { classNames } from "../../look/classNames.ts";
import "./roomPages.css";

interface RoomPageProps {
  badge: string;
  title: string;
  className: string;
  /** Stands under the title. */
  status?: ReactNode;
  /** Stands in the header's corner. */
  corner?: ReactNode;
  children: ReactNode;
}

/** A longer name does not fit on the wall in the largest letters. */
const LONGEST_SIGN = 20;

/** A page that is read from across a room. It has neither a user nor a user's theme, and is always dark. */
export function RoomPage({ badge, title, className, status, corner, children }: RoomPageProps) {
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = "dark";
  }, []);
  return (
    <main className={classNames("farScreen canvas", className)}>
      <header className="roomHeader">
        <span className="roomBadge">
          <BrandMark />
          {badge}
        </span>
        <h1 data-long={title.length > LONGEST_SIGN || undefined}>{title}</h1>
        {status}
        {corner}
      </header>
      {children}
    </main>
  );
}
