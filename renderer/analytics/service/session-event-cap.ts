/** More than any honest use needs; what comes after it is not sent. */
export const SESSION_EVENT_CAP = 300
