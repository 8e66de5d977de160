import { expect, it } from 'vitest'
import { isAllowedExternalUrl } from './external-links.ts'

it.each([
  ['https://orvelle.example/help?x=1', true],
  ['https://WWW.Orvelle.example', true],
  ['http://orvelle.example', false],
  ['https://notorvelle.example', false],
  ['https://orvelle.example@elsewhere.example', false],
  ['file:///etc/passwd', false],
  ['help', false],
  ['', false],
  [undefined, false],
  ['MAILTO:Support@ORVELLE.example?subject=Help&body=It%20broke', true],
  ['mailto:support%40orvelle.example', true],
  ['mailto:support@orvelle.example,other@orvelle.example', false],
  ['mailto:support@orvelle.example --attach=x', false],
  ['mailto:support@orvelle.example?subject=a&CC=other@elsewhere.example', false],
  ['mailto:support@orvelle.example?attach=/etc/passwd', false],
  ['mailto:support@orvelle.example?body=a&%62cc=other@elsewhere.example', false],
  ['mailto:support@orvelle.example?body=a#&bcc=other@elsewhere.example', false],
  ['mailto:support@orvelle.example#x', false],
  ['mailto:other@orvelle.example', false],
  ['mailto:%ff', false],
])('%s: %s', (address, allowed) => {
  expect(isAllowedExternalUrl(address)).toBe(allowed)
})
