import { expect, it } from 'vitest'
import { isAllowedExternalUrl } from '#shared/settings/external-links.ts'
import { getDonationUrl } from './donations.ts'
import { buildReportProblemMailto, formatOsLabel } from './report-problem.ts'

it('writes a mail that any mail program reads', () => {
  const mail = buildReportProblemMailto('1 + 1', 'a "b" <c>\nç')
  expect(mail).toBe('mailto:support@orvelle.example?subject=1%20%2B%201&body=a%20%22b%22%20%3Cc%3E%0A%C3%A7')
  expect(isAllowedExternalUrl(mail)).toBe(true)
})

it('names the system', () => {
  expect([formatOsLabel('win32', ' 10.0.19045 '), formatOsLabel('freebsd'), formatOsLabel('')]).toEqual(['Windows 10.0.19045', 'freebsd', 'unknown'])
})

it('sends donors to the checkout with their amount and language', () => {
  const productIds = { tier1: 'p1', tier2: 'p2', custom: '' }
  const urlOf = (checkoutLink: string, tier: 'tier1' | 'custom' = 'tier1') => getDonationUrl('tr', tier, { checkoutLink, productIds })
  expect(urlOf(' https://pay.example/x?locale=de&a=1 ')).toBe(
    'https://pay.example/x?locale=tr&a=1&product_id=p1&utm_source=orvelle&utm_medium=desktop_app&utm_campaign=donation&utm_content=tier1',
  )
  expect([urlOf(''), urlOf('pay.example'), urlOf('http://'), urlOf('https://pay.example', 'custom'), getDonationUrl('en', 'tier2')]).toEqual(
    Array.from({ length: 5 }, () => undefined),
  )
})
