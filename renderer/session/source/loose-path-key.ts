/** Paths that differ only in their separators or in upper and lower case are taken for the same file. */
export const loosePathKey = (path: string): string => path.replaceAll('\\', '/').toLowerCase()
