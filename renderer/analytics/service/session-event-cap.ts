/** The most events that a page sends. No honest use needs as many. */
export const SESSION_EVENT_CAP = 300
