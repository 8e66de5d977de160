import { describe, expect, it } from 'vitest'
import { sanitizeErrorStack, sanitizeErrorText } from './error-text.ts'

describe('sanitizeErrorText', () => {
  it.each([
    ['nothing', undefined, undefined],
    ['spaces', '   ', undefined],
    ['a long number alone', 123456, undefined],
    ['a short number', 12345, '12345'],
    ['a UID', 'series 1.2.840.113619.2 failed', 'series failed'],
    ['a version', 'version 1.2.3 failed', 'version 1.2.3 failed'],
    ['a Windows path and the words that could belong to it', 'read C:\\Scans\\Doe John\\IM 1 failed: disk', 'read : disk'],
    ['a network share', 'read \\\\pacs\\ct\\Doe John\\IM1', 'read'],
    ['a Windows path with slashes', 'read D:/Scans/Doe John/IM1 failed', 'read failed'],
    ['a drive and one name', 'read C:/x failed', 'read C:/x failed'],
    ['a path', 'read /scans/Doe John/IM1 failed', 'read failed'],
    ['two single names', 'from /tmp to /var', 'from /tmp to /var'],
    ['the system error of a folder with a space', "ENOENT: no such file or directory, scandir '/scans/Doe John'", 'ENOENT: no such file or directory, scandir'],
    ['a quoted path with an apostrophe', "EACCES, open '/scans/O'Neil Ann/x'", 'EACCES, open'],
    ['a quoted file', 'cannot parse "Doe John.dcm" now', 'cannot parse now'],
    ['addresses', 'ask a.doe@clinic.org or https://pacs.clinic.org/doe?id=1 (file:///C:/doe)', 'ask or ( )'],
  ])('treats %s', (_, value, expected) => {
    expect(sanitizeErrorText(value)).toBe(expected)
  })

  it('keeps 160 characters and answers nothing for what has no text', () => {
    expect(sanitizeErrorText('ab '.repeat(200))).toHaveLength(160)
    expect(sanitizeErrorText(Object.create(null))).toBeUndefined()
  })

  it('takes long hostile texts in its stride', () => {
    const started = performance.now()
    for (const piece of ['/a', 'a/', '/a ', 'a@', "'/a/", '1.', 'C:\\a', '\\\\']) sanitizeErrorText(piece.repeat(20_000))
    expect(performance.now() - started).toBeLessThan(2000)
  })
})

describe('sanitizeErrorStack', () => {
  it('keeps three frames of function, file and line', () => {
    const stack = [
      'Error: mail doe@clinic.org:80',
      '    at JSON.parse (<anonymous>)',
      '    at node:internal/process:95:5',
      '    at readFile (node:fs:1:2)',
      '    at async Viewer.load (https://host/assets/app.js?v=3:10:5)',
      '    at C:\\Users\\doe\\main.js:7:1',
      'draw@http://host/draw.js:3:9',
      '    at late (x.js:1:1)',
    ].join('\n')
    expect(sanitizeErrorStack(stack)).toBe('Viewer.load@app.js:10\nanonymous@main.js:7\ndraw@draw.js:3')
  })

  it('hides function names that are paths, and answers nothing without frames', () => {
    expect(sanitizeErrorStack('at /home/doe/x (/home/doe/x.js:4:1)')).toBe('anonymous@x.js:4')
    expect(sanitizeErrorStack('Error: nothing here')).toBeUndefined()
  })
})
