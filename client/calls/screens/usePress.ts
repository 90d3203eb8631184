import { useState } from "react";

/** What a button does, and whether that is still on its way: whoever sees nothing happen presses again. */
export function usePress(act: () => unknown): [isUnderWay: boolean, press: () => void] {
  const [isUnderWay, setUnderWay] = useState(false);
  async function press() {
    setUnderWay(true);
    try {
      await act();
    } finally {
      setUnderWay(false);
    }
  }
  return [isUnderWay, () => void press()];
}
