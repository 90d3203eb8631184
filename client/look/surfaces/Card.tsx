import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";

interface CardProps extends ComponentProps<"section"> {
  /** Has the narrow padding that list rows need. */
  list?: boolean;
  heading?: string;
}

export function Card({ list, heading, className, children, ...section }: CardProps) {
  return (
    <section className={classNames("card", list && "listCard", className)} {...section}>
      {heading && <h3 className="cardTitle">{heading}</h3>}
      {children}
    </section>
  );
}
