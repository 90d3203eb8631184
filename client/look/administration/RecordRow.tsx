import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { IconButton } from "../controls/IconButton.tsx";
import { MoreGlyph } from "../icons/glyphs.ts";
import { Menu } from "../overlays/Menu.tsx";
import { useMenuButton } from "../overlays/useMenuButton.ts";
import "./kit.css";

interface RecordRowProps extends Omit<ComponentProps<"li">, "title"> {
  /** `div` inside a list that draws its items itself. */
  as?: "li" | "div";
  picture?: ReactNode;
  /** May end in chips. */
  title: ReactNode;
  /** One `<small>` for each line under the title. */
  lines?: ReactNode;
  /** Stands at the right, inside what is pressed. */
  fact?: ReactNode;
  onOpen?: () => void;
  disabled?: boolean;
}

/** Children are a `RowMenu`, or at most three buttons in `.recordActions`. */
export function RecordRow({
  as = "li",
  picture,
  title,
  lines,
  fact,
  onOpen,
  disabled,
  className,
  children,
  ...row
}: RecordRowProps) {
  const Row = as as "li";
  const main = (
    <>
      {picture}
      <span className="recordText">
        <strong>{title}</strong>
        {lines}
      </span>
      {fact}
    </>
  );
  return (
    <Row className={classNames("recordRow", className)} {...row}>
      {onOpen ? (
        <button
          type="button"
          className="recordMain"
          aria-disabled={disabled || undefined}
          onClick={() => disabled || onOpen()}
        >
          {main}
        </button>
      ) : (
        <div className="recordMain">{main}</div>
      )}
      {children}
    </Row>
  );
}

/** The "⋯" of a row or a page with its menu. Children are `MenuItem`s. */
export function RowMenu({
  label,
  menuLabel = label,
  disabled,
  children,
}: {
  label: string;
  menuLabel?: string;
  disabled?: boolean;
  children: ReactNode;
}) {
  const { button, menu } = useMenuButton();
  return (
    <>
      {/* Never truly disabled: the chosen item makes the page busy just as the focus comes back from the menu. */}
      <IconButton
        icon={MoreGlyph}
        label={label}
        {...button}
        {...(disabled && { "aria-disabled": true, onClick: undefined })}
      />
      {menu && (
        <Menu label={menuLabel} align="end" {...menu}>
          {children}
        </Menu>
      )}
    </>
  );
}

/** A word and a shape, never a colour alone. Without a state it rests. */
export function StatusPill({
  state,
  bare,
  children,
}: {
  state?: "active" | "waiting" | "error";
  /** Inside a line of text, where its shape stands in place of a "·". */
  bare?: boolean;
  children: ReactNode;
}) {
  return (
    <span className={classNames("statusPill", state && `statusPill-${state}`, bare && "statusPill-bare")}>
      {children}
    </span>
  );
}
