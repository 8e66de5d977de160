/*
 * Checks that words in an error's message or cause decide its kind, while a quoted path, here with
 * "workspace" and "disk" in it, does not.
 */
import { expect, it } from 'vitest'
import { classifyUpdateError } from './update-error.ts'

it.each([
  ['disk', new Error('ENOSPC: no space left on device, write')],
  ['other', new Error("EACCES: permission denied, mkdir '/home/jane/workspace/network disk/.update'")],
  ['network', new TypeError('fetch failed', { cause: new Error('getaddrinfo ENOTFOUND') })],
  ['cancelled', 'Cancelled'],
])('tells %s from the words of the error, not of a path', (code, error) => {
  expect(classifyUpdateError(error)).toBe(code)
})
