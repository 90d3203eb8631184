/** The host's program files, as paths inside the application. The build writes them; crash reports may name them. */
export const HOST_PROGRAM_FILES = {
  main: "host/main.js",
  preload: "host/preload.cjs",
  pickerPreload: "host/pickerPreload.cjs",
} as const;
