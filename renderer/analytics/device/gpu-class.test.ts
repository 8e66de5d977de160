/*
 * Checks the maker and class derived from driver texts with near-alike names that must fall apart,
 * such as "Radeon Vega 8 Graphics" and "Radeon Vega 64", and the Windows version derived from
 * release texts.
 */
import { expect, it } from 'vitest'
import { classifyWindowsMajor } from './device-capabilities.ts'
import { classifyGpuClass, classifyGpuVendor } from './gpu-class.ts'

it.each([
  ['Intel(R) Arc(TM) A770 Graphics', 'intel', 'discrete'],
  ['Intel(R) UHD Graphics 620', 'intel', 'integrated'],
  ['AMD Radeon(TM) Graphics', 'amd', 'integrated'],
  ['AMD Radeon RX 6600', 'amd', 'discrete'],
  ['Radeon Pro 560X', 'amd', 'discrete'],
  ['Radeon Vega 8 Graphics', 'amd', 'integrated'],
  ['Radeon Vega 64', 'amd', 'unknown'],
  ['AMD Radeon R9 200', 'amd', 'unknown'],
  ['Apple M1', 'apple', 'discrete'],
  ['llvmpipe', 'other', 'software'],
  [' ', 'unknown', 'unknown'],
  [undefined, 'unknown', 'unknown'],
])('%s', (renderer, vendor, gpuClass) => {
  expect([classifyGpuVendor(renderer), classifyGpuClass(renderer)]).toEqual([vendor, gpuClass])
})

// Builds 22000 and 21999 sit on both sides of the limit, and "10.0" has no build at all.
it('tells Windows 10 from 11 by its build', () => {
  expect(['10.0.22000', '10.0.21999', '6.3.9600', '23.1.0', '10.0'].map(classifyWindowsMajor)).toEqual(['11', '10', 'other', 'other', 'other'])
})
