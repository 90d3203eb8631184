import { AppBanners } from "../../core/banners/AppBanners.tsx";
import { isNetworkErrorMessage } from "../../core/requests/networkErrors.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { statusLine } from "../../frame/status/statusLine.ts";

/** A lost connection is no error to dismiss: the sidebar's mark tells of it. */
export function StatusBanners() {
  const { status } = useApp().do;
  const errorText = useSlice(statusLine, (line) => line.errorText);
  const notice = useSlice(statusLine, (line) => line.notice);
  return (
    <AppBanners
      error={isNetworkErrorMessage(errorText) ? "" : errorText}
      onDismissError={() => status.setErrorText("")}
      notice={notice}
      onDismissNotice={status.dismissNotice}
    />
  );
}
