/** Why a network camera gives no picture. The program that reads it says one of them, and the page has a text for each. */
export const CAMERA_FAILURES = [
  "camera_configuration",
  "camera_destination_blocked",
  "camera_connection_failed",
  "camera_authentication",
  "camera_codec_unsupported",
  "camera_media_failed",
] as const;
