import { expect, it } from 'vitest'
import { gpuClassOf } from './gpu-class.ts'
import { resolveWeakGpu3dPrompt } from './weak-gpu.ts'

it.each([
  ['ANGLE (Google, Vulkan 1.3.0 (SwiftShader Device (Subzero)), SwiftShader driver)', 'software'],
  ['ANGLE (NVIDIA, NVIDIA GeForce RTX 3060 Direct3D11)', 'discrete'],
  ['ANGLE (Intel, Intel(R) Arc(TM) A770 Graphics)', 'discrete'],
  ['ANGLE (Intel, Intel(R) UHD Graphics 620)', 'integrated'],
  ['ANGLE (AMD, AMD Radeon(TM) Graphics)', 'integrated'],
  ['ANGLE (AMD, AMD Radeon RX 6600)', 'discrete'],
  ['AMD Vega 8', 'integrated'],
  ['AMD Vega 64', 'unknown'],
  ['', 'unknown'],
])('takes %s for %s', (name, gpuClass) => {
  expect(gpuClassOf(name)).toBe(gpuClass)
})

it.each([
  ['discrete', 'normal', true, { showPrompt: true }],
  ['unknown', undefined, false, { showPrompt: false, apply: 'normal', gpuPrompt: 'not_shown' }],
  ['software', undefined, false, { showPrompt: true }],
  ['integrated', 'light', false, { showPrompt: false, apply: 'light', gpuPrompt: 'remembered_light' }],
  ['software', 'normal', false, { showPrompt: false, apply: 'normal', gpuPrompt: 'remembered_normal' }],
] as const)('on %s graphics, with "%s" remembered and a crash before: %s', (gpuClass, remembered, previousGpuCrash, expected) => {
  expect(resolveWeakGpu3dPrompt({ gpuClass, remembered, previousGpuCrash })).toMatchObject(expected)
})
