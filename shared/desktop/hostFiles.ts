/** The host's program files, as paths inside the application. The build writes them; crash reports may name them. */
export const HOST_PROGRAM_FILES = {
  main: "host/main.js",
  preload: "host/preload.cjs",
  pickerPreload: "host/pickerPreload.cjs",
  controlBarPreload: "host/controlBarPreload.cjs",
} as const;

/** Set by a script that runs the unpackaged host: the exit code with which the host asks it for a restart. */
export const RESTART_CODE_VARIABLE = "VELMO_DESKTOP_RESTART_CODE";
