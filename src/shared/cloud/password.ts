/** The shortest sync password, in UTF-16 code units. */
export const MIN_PASSWORD = 8;
