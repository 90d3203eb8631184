export const APP_NAME = "Велмо";

/** Where only Latin letters will do: in headers and in the names of program files. */
export const APP_LATIN_NAME = "Velmo";

/** The scheme of deep links. */
export const APP_PROTOCOL = "velmo";

export const APP_USER_MODEL_ID = "ru.velmo.messenger.desktop";
