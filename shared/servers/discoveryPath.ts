/** Apart: every request is compared with it, and few starts need the rest of the discovery. */
export const DISCOVERY_PATH = "/.well-known/velmo";
