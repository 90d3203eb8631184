import { useEffect, useState, type ComponentType, type ReactNode } from "react";
import { FailureBoundary, type FailureView } from "./FailureBoundary.tsx";

export interface LazyView<Props> {
  (props: Props): ReactNode;
  /** Fetches the code ahead of its first use. It never rejects. */
  preload(): Promise<void>;
}

/**
 * A view whose code loads when it is first shown, and which fails alone. Unlike React's `lazy` it forgets a failed
 * load: the next mount asks again. A placeholder that takes the view's room keeps the layout still.
 */
export function lazyView<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder?: ReactNode | ((props: Props) => ReactNode),
  failure?: FailureView,
): LazyView<Props> {
  const { View, preload } = lazyCode(load, placeholder);
  function Guarded(props: Props) {
    return (
      <FailureBoundary failure={failure}>
        <View {...props} />
      </FailureBoundary>
    );
  }
  return Object.assign(Guarded, { preload });
}

/** For what one can do without: while its code loads, and where that fails, nothing stands in its place. */
export function lazyExtra<Props extends object>(load: () => Promise<ComponentType<Props>>): LazyView<Props> {
  return lazyView(load, null, () => null);
}

/** Without a boundary of its own: a failed load is thrown to the nearest one. */
export function lazyCode<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  placeholder?: ReactNode | ((props: Props) => ReactNode),
) {
  let loaded: { View: ComponentType<Props> } | null = null;
  const fetchCode = async () => {
    const View = loaded?.View ?? (await load());
    return (loaded ??= { View });
  };

  function View(props: Props) {
    const [code, setCode] = useState(loaded);
    const [failure, setFailure] = useState<{ error: unknown } | null>(null);
    useEffect(() => {
      if (!code) fetchCode().then(setCode, (error: unknown) => setFailure({ error }));
    }, [code]);
    if (failure) throw failure.error;
    if (code) return <code.View {...props} />;
    const Placeholder = placeholder;
    return typeof Placeholder === "function" ? <Placeholder {...props} /> : Placeholder;
  }

  async function preload() {
    // Whoever shows the view asks again, and tells the user.
    await fetchCode().catch((error: unknown) => console.warn("[views] code was not fetched ahead", error));
  }

  return { View, preload };
}
