/** What page and shell must both know: a change to one of these reaches both. */

/** The only mail link that the shell opens. */
export const SUPPORT_MAIL_LINK = 'mailto:support@vantorel.example'

/** Where the edge agent answers, unless a setting names another place. */
export const DEFAULT_EDGE_BASE_URL = 'http://127.0.0.1:63301'

/** What Windows allows for a whole path, less its end mark. */
export const MAX_PATH_CHARS = 259
/** For the names below a folder with which the shell tries it out. */
export const PATH_RESERVE_CHARS = 70
