export const APP_NAME = "Велмо";

/** The scheme of deep links. */
export const APP_PROTOCOL = "velmo";

export const APP_USER_MODEL_ID = "ru.velmo.messenger.desktop";
