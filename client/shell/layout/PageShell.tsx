import type { ReactNode } from "react";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { classNames } from "../../look/classNames.ts";
import "./PageShell.css";

/** The frame of every screen. `mobileShellLocked` pins it to what the on-screen keyboard leaves visible. */
export function PageShell({ mobileShellLocked, children }: { mobileShellLocked?: boolean; children: ReactNode }) {
  return (
    <div
      className={classNames("page", mobileShellLocked && "pageMobileShellLocked", isDesktop() && "pageDesktopShell")}
    >
      <div className={classNames("shell", isDesktop() && "shellDesktopShell")}>{children}</div>
    </div>
  );
}
