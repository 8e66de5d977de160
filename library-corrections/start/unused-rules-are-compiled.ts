import type { Correction } from '../correction.ts'

/**
 * The toolkit brings rules for sorting images, which nobody asks for here, and reads them as soon as it is loaded. That
 * takes a fifth of the time that it needs to start, for which the first image waits.
 */
export const unusedRulesAreCompiled: Correction = {
  '@cornerstonejs/metadata/dist/esm/displayset/compiledDisplaySetRules.js': [['createDisplaySetSplitRules(displaySetRules)', 'undefined']],
}
