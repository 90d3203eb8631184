// npm run check           types, lint, format and unused code, in seconds
import { CHECKS, report, runChecks } from "./checks.ts";

const failed = await runChecks();
report(CHECKS.length - failed.length, failed);
