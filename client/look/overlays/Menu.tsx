import {
  createContext,
  use,
  useEffect,
  useRef,
  useState,
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
} from "react";
import { classNames } from "../classNames.ts";
import { useUnavailable } from "../controls/useUnavailable.ts";
import type { Glyph } from "../icons/glyph.tsx";
import { CheckGlyph, ChevronRightGlyph } from "../icons/glyphs.ts";
import { Popover, type PopoverProps } from "./Popover.tsx";

interface MenuItemProps extends Omit<ComponentProps<"button">, "onSelect" | "onClick"> {
  icon?: Glyph;
  onSelect: () => void;
  danger?: boolean;
  /** Makes it one of a set of choices. */
  checked?: boolean;
  /** For an item that leads to another view of the same menu. */
  keepOpen?: boolean;
}

interface SubmenuProps {
  icon?: Glyph;
  label: string;
  /** Stands between the label and the chevron. */
  end?: ReactNode;
  disabled?: boolean;
  danger?: boolean;
  /** For content that is no list of items. */
  popover?: Partial<PopoverProps>;
  children: ReactNode;
}

const ITEMS = '[role^="menuitem"]:not(:disabled)';
/** After a key the browser would draw the keyboard's frame around whatever the mouse passes. */
const BY_POINTER = { preventScroll: true, focusVisible: false };
const SUBMENU_OPEN_MS = 140;
const SUBMENU_CLOSE_MS = 180;

/** Closes the menu with all its submenus. */
const CloseMenu = createContext<(() => void) | null>(null);

/** Open while it is mounted. Arrows, Home, End and first letters move; Escape closes one level, Tab all. */
export function Menu({ className, onKeyDown, children, ...popover }: PopoverProps) {
  const closeAll = use(CloseMenu) ?? popover.onClose;

  function handleKey(event: KeyboardEvent<HTMLDivElement>) {
    onKeyDown?.(event);
    if (event.defaultPrevented) return;
    const next = itemForKey(event);
    if (next || event.key === "Tab") event.preventDefault();
    if (event.key === "Tab") closeAll();
    next?.focus();
  }

  return (
    <Popover
      role="menu"
      className={classNames("menu", className)}
      initialFocus={ITEMS}
      onKeyDown={handleKey}
      {...popover}
    >
      <CloseMenu value={closeAll}>{children}</CloseMenu>
    </Popover>
  );
}

export function MenuItem({
  icon: Icon,
  onSelect,
  danger,
  checked,
  keepOpen,
  disabled,
  className,
  children,
  ...button
}: MenuItemProps) {
  const closeAll = use(CloseMenu);

  function select() {
    if (!keepOpen) closeAll?.();
    onSelect();
  }

  return (
    <button
      type="button"
      role={checked === undefined ? "menuitem" : "menuitemradio"}
      aria-checked={checked}
      tabIndex={-1}
      className={classNames("menuItem", danger && "menuItem-danger", className)}
      onClick={select}
      onPointerMove={(event) => event.currentTarget.focus(BY_POINTER)}
      {...button}
      {...useUnavailable(disabled, button)}
    >
      {Icon && <Icon />}
      <span>{children}</span>
      {checked && <CheckGlyph />}
      {button["aria-haspopup"] && <ChevronRightGlyph />}
    </button>
  );
}

export function MenuSeparator() {
  return <div className="menuLine" role="separator" />;
}

/** An item that opens a menu beside itself: by a press, the right arrow, or a resting pointer. */
export function SubmenuTrigger({ icon, label, end, danger, disabled, popover, children }: SubmenuProps) {
  const item = useRef<HTMLButtonElement>(null);
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const stay = () => clearTimeout(timer.current);
  const open = () => setAnchor(disabled ? null : item.current);
  const close = () => setAnchor(null);
  useEffect(() => () => clearTimeout(timer.current), []);

  function soon(change: () => void, delay: number, pointerType: string) {
    stay();
    if (pointerType !== "touch") timer.current = setTimeout(change, delay);
  }

  return (
    <>
      <MenuItem
        ref={item}
        icon={icon}
        danger={danger}
        keepOpen
        disabled={disabled}
        aria-haspopup={popover?.role === "dialog" ? "dialog" : "menu"}
        aria-expanded={anchor !== null}
        onSelect={open}
        onKeyDown={(event) => event.key === "ArrowRight" && open()}
        onPointerMove={(event) => anchor ?? event.currentTarget.focus(BY_POINTER)}
        onPointerEnter={(event) => soon(open, SUBMENU_OPEN_MS, event.pointerType)}
        onPointerLeave={(event) => soon(close, SUBMENU_CLOSE_MS, event.pointerType)}
      >
        {label}
        {end}
      </MenuItem>
      {anchor && (
        <Menu
          anchor={anchor}
          side="right"
          label={label}
          onClose={close}
          onPointerEnter={stay}
          onPointerLeave={(event) => soon(close, SUBMENU_CLOSE_MS, event.pointerType)}
          onKeyDown={(event) => event.key === "ArrowLeft" && close()}
          {...popover}
        >
          {children}
        </Menu>
      )}
    </>
  );
}

function itemForKey({
  key,
  currentTarget,
  target,
  ctrlKey,
  metaKey,
}: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
  const items = [...currentTarget.querySelectorAll<HTMLElement>(ITEMS)];
  const at = items.indexOf(target as HTMLElement);
  if (key === "ArrowDown") return items[(at + 1) % items.length];
  if (key === "ArrowUp") return items.at(Math.max(at, 0) - 1);
  if (target instanceof HTMLInputElement || ctrlKey || metaKey) return undefined;
  if (key === "Home") return items[0];
  if (key === "End") return items.at(-1);
  if (!/^\p{L}$/u.test(key)) return undefined;
  return [...items.slice(at + 1), ...items.slice(0, at + 1)].find((item) =>
    item.textContent.trim().toLowerCase().startsWith(key.toLowerCase()),
  );
}
