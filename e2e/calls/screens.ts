import type { MainScreen } from "../harness/screen.ts";
import { panelScreens } from "./panelScreens.ts";
import { ringingScreens } from "./ringingScreens.ts";

export const screens: readonly MainScreen[] = [...ringingScreens, ...panelScreens];
