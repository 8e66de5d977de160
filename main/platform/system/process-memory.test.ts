import { expect, test } from 'vitest'
import { parseProcessStatus, parseTaskList } from './process-memory.ts'

test('the lists of Windows, in any language, and of macOS', () => {
  const windows = '"System Idle Process","0","Services","0","8 K"\r\n"chrome.exe","4312","Console","1","1.234.567 K"\r\n"a, b.exe","77","","0","12\u00a0345 Ko"\r\n'
  expect(parseTaskList(windows).map(([id, { rss }]) => [id, rss / 1024])).toEqual([[0, 8], [4312, 1234567], [77, 12345]])
  expect(parseProcessStatus('    1   7024\n99123 204800\n').map(([id, { rss }]) => [id, rss / 1024])).toEqual([[1, 7024], [99123, 204800]])
})
