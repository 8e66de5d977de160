/**
 * The user's choice of colours, widths and sizes for drawings. It holds in all windows and is stored for the next start.
 * Only whether figures are shown is up to each window.
 */
import { createStore } from 'zustand/vanilla'
import { writeStored } from '../../ui/index.ts'
import { toolOfAnnotation } from '../records/tools.ts'
import { normalisedHex } from './colour-presets.ts'

export const THICKNESSES = ['thin', 'medium', 'thick'] as const
export const TEXT_SIZES = ['small', 'medium', 'large'] as const
export const ARROW_SIZES = ['s', 'm', 'l'] as const
export type Thickness = (typeof THICKNESSES)[number]
export type TextSize = (typeof TEXT_SIZES)[number]
export type ArrowSize = (typeof ARROW_SIZES)[number]

export type DrawingChoices = {
  /** The colour of tools that measure. */
  readonly measure: string
  /** The colour of tools that mark regions, write labels or draw arrows. */
  readonly markup: string
  readonly thickness: Thickness
  readonly textSize: TextSize
  readonly arrowSize: ArrowSize
  /**
   * Whether measurements have their figures beside them. This is up to each window, for not every one has a button that
   * brings them back.
   */
  readonly areTextsShown: boolean
  /** What was chosen for single tools, by their names in the toolkit. It goes before what was chosen for all. */
  readonly tools: Readonly<Record<string, ToolChoice>>
}

type ToolChoice = { readonly colour?: string; readonly thickness?: Thickness }

export const DEFAULT_CHOICES: DrawingChoices = {
  measure: '#5BE38A', markup: '#FFFFFF', thickness: 'medium', textSize: 'medium', arrowSize: 'm', areTextsShown: true, tools: {},
}

const KEY = 'orvelle.viewer.drawingStyle'

/** Reads stored choices. A value that is damaged or unknown is replaced by the default. */
export function parseChoices(text: string | null): DrawingChoices {
  const stored = objectOf(text)
  const oneOf = <Value extends string>(values: readonly Value[], value: unknown) => values.find((each) => each === value)
  const toolChoice = (value: unknown): ToolChoice => {
    const { colour, thickness } = (value ?? {}) as Record<string, unknown>
    return { colour: normalisedHex(colour), thickness: oneOf(THICKNESSES, thickness) }
  }
  return {
    measure: normalisedHex(stored.measure) ?? DEFAULT_CHOICES.measure,
    markup: normalisedHex(stored.markup) ?? DEFAULT_CHOICES.markup,
    thickness: oneOf(THICKNESSES, stored.thickness) ?? DEFAULT_CHOICES.thickness,
    textSize: oneOf(TEXT_SIZES, stored.textSize) ?? DEFAULT_CHOICES.textSize,
    arrowSize: oneOf(ARROW_SIZES, stored.arrowSize) ?? DEFAULT_CHOICES.arrowSize,
    areTextsShown: DEFAULT_CHOICES.areTextsShown,
    tools: Object.fromEntries(Object.entries(stored.tools ?? {}).map(([name, choice]) => [name, toolChoice(choice)])),
  }
}

function objectOf(text: string | null): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text ?? '{}')
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
  } catch {
    return {}
  }
}

function stored(): DrawingChoices {
  try {
    return parseChoices(localStorage.getItem(KEY))
  } catch {
    return DEFAULT_CHOICES
  }
}

export const drawingChoices = createStore(stored)

globalThis.window?.addEventListener('storage', ({ key }) => {
  if (key === KEY) drawingChoices.setState(({ areTextsShown }) => ({ ...stored(), areTextsShown }), true)
})

/** A colour or a width that is chosen for all tools also replaces what was chosen for single ones. */
export function withChoice(choices: DrawingChoices, change: Partial<DrawingChoices>): DrawingChoices {
  const tools = Object.entries(choices.tools).map(([name, own]): [string, ToolChoice] => {
    const kind = toolOfAnnotation(name)?.colour ?? 'markup'
    return [name, { colour: kind in change ? undefined : own.colour, thickness: change.thickness ? undefined : own.thickness }]
  })
  return { ...choices, tools: Object.fromEntries(tools), ...change }
}

function store(next: DrawingChoices): void {
  drawingChoices.setState(next, true)
  writeStored(KEY, JSON.stringify({ ...next, areTextsShown: undefined }))
}

/** Puts back what was chosen before. Whether figures are shown stays as it is. */
export const restoreChoices = (choices: DrawingChoices): void => store({ ...choices, areTextsShown: drawingChoices.getState().areTextsShown })

export const choose = (change: Partial<DrawingChoices>): void => store(withChoice(drawingChoices.getState(), change))

/** Chooses colour and width for one tool, by its name in the toolkit. An empty choice makes it draw like all others again. */
export function chooseForTool(name: string, choice: ToolChoice): void {
  const choices = drawingChoices.getState()
  store({ ...choices, tools: { ...choices.tools, [name]: choice } })
}
