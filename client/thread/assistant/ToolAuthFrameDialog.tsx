import { createRef, type Ref } from "react";
import { createRoot } from "react-dom/client";
import { Dialog } from "../../look/overlays/Dialog.tsx";

interface ToolAuthFrameState {
  url: string;
  title: string;
}

interface ToolAuthFrameProps extends ToolAuthFrameState {
  ref: Ref<HTMLIFrameElement>;
  onClose: () => void;
}

/** For when no window may be opened. It stays until `close` is called, whatever becomes of the card. */
export function showToolAuthFrame(state: ToolAuthFrameState, onClose: () => void) {
  const frame = createRef<HTMLIFrameElement>();
  const root = createRoot(document.createElement("div"));
  root.render(<ToolAuthFrameDialog {...state} ref={frame} onClose={onClose} />);
  return {
    page: () => frame.current?.contentWindow,
    // The caller may be in the middle of React's own work.
    close: () => queueMicrotask(() => root.unmount()),
  };
}

function ToolAuthFrameDialog({ url, title, ref, onClose }: ToolAuthFrameProps) {
  // A sign-in needs its cookies, but a page of our own origin could reach into the client with them.
  const keepsOrigin = new URL(url).origin !== location.origin;
  return (
    <Dialog
      wide
      className="toolAuthDialog dialog-fullOnPhone"
      title={title}
      closeLabel="Закрыть окно авторизации"
      onClose={onClose}
    >
      <iframe
        ref={ref}
        src={url}
        title={title}
        sandbox={keepsOrigin ? "allow-scripts allow-forms allow-same-origin" : "allow-scripts allow-forms"}
        referrerPolicy="no-referrer"
      />
    </Dialog>
  );
}
