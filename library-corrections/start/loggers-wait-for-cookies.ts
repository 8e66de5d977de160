import type { Correction } from '../correction.ts'

/**
 * Each of some sixty loggers looks for its level in the cookies as well, and each time the page waits until
 * another process answers. The first image comes later by as much.
 */
export const loggersWaitForCookies: Correction = {
  'dcmjs/build/dcmjs.es.js': [['var cookie = window.document.cookie', "var cookie = ''"]],
}
