export const UNDER_TEST_VARIABLE = "VELMO_STAND_IN_UNDER_TEST";

/** No screen and nothing that leaves the machine, but a debugging port and the control channel. */
export const underTest = process.env[UNDER_TEST_VARIABLE] === "1";

/** A host that ends with this code asks whoever started it to start it again. */
export const RELAUNCH_EXIT_CODE = 75;
