import type { MainScreen } from "../harness/screen.ts";
import { roomScreens } from "./roomScreens.ts";
import { sidePanelScreens } from "./sidePanelScreens.ts";

export const screens: readonly MainScreen[] = [...roomScreens, ...sidePanelScreens];
