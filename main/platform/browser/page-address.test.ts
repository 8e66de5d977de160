import path from 'node:path'
import { expect, test } from 'vitest'
import { isApplicationPage, pageFile } from './page-address.ts'

const pages = path.resolve('/program/pages')

test.each([
  ['http://orvelle.localhost/assets/a%20b.js?x#y', 'assets/a b.js'],
  ['http://orvelle.localhost/..%2f..%2fetc/passwd', undefined],
  ['http://orvelle.localhost/..%5c..%5csecret', undefined],
  ['http://orvelle.localhost/C:/secret', undefined],
  ['http://orvelle.localhost/a%00.js', undefined],
  ['http://orvelle.localhost/%E0%A4%A', undefined],
  ['http://orvelle.localhost/', undefined],
  ['http://user@orvelle.localhost/index.html', undefined],
  ['http://orvelle.localhost:81/index.html', undefined],
  ['https://orvelle.localhost/index.html', undefined],
  ['http://evil.example/index.html', undefined],
  ['nonsense', undefined],
])('%s leads to %s', (address, inside) => {
  expect(pageFile(address, pages)).toBe(inside && path.join(pages, inside))
})

test('only the application’s own page may be shown', () => {
  expect(isApplicationPage('http://orvelle.localhost/index.html?a#/mpr')).toBe(true)
  for (const address of ['http://orvelle.localhost/assets/index.html', 'http://evil.example/index.html', 'file:///index.html', 'data:text/html,x']) {
    expect(isApplicationPage(address)).toBe(false)
  }
})
