import { useEffect } from "react";

/**
 * Every picture and voice of a call tells its position four times a second. Nobody needs it, yet React would carry
 * each report through the whole tree, twice. Recordings that play meanwhile keep theirs.
 */
export function useQuietLiveMedia(): void {
  useEffect(() => {
    const hush = (event: Event) => {
      if ((event.target as HTMLMediaElement).srcObject) event.stopPropagation();
    };
    addEventListener("timeupdate", hush, true);
    return () => removeEventListener("timeupdate", hush, true);
  }, []);
}
