import { expect, it } from 'vitest'
import { resolveWeakGpu3dPrompt } from './weak-gpu.ts'

it.each([
  ['discrete', 'normal', true, { showPrompt: true }],
  ['unknown', undefined, false, { showPrompt: false, apply: 'normal', gpuPrompt: 'not_shown' }],
  ['software', undefined, false, { showPrompt: true }],
  ['integrated', 'light', false, { showPrompt: false, apply: 'light', gpuPrompt: 'remembered_light' }],
  ['software', 'normal', false, { showPrompt: false, apply: 'normal', gpuPrompt: 'remembered_normal' }],
] as const)('on %s graphics, with "%s" stored and a crash before: %s', (gpuClass, stored, previousGpuCrash, expected) => {
  expect(resolveWeakGpu3dPrompt({ gpuClass, stored, previousGpuCrash })).toMatchObject(expected)
})
