import { checkScreens } from "../harness/accessibility.ts";
import { screens } from "./screens.ts";

checkScreens(screens);
