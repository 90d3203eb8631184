import type { MainScreen } from "../harness/screen.ts";
import { helpScreens } from "./helpScreens.ts";
import { panelScreens } from "./panelScreens.ts";
import { ringingScreens } from "./ringingScreens.ts";

export const screens: readonly MainScreen[] = [...ringingScreens, ...panelScreens, ...helpScreens];
