/** From what the user chose to how the toolkit draws. */
import type { DrawingStyle } from '../../imaging/index.ts'
import { toolOfAnnotation, TOOLS } from '../records/tools.ts'
import { rgbText, selectionColour } from './colour-presets.ts'
import type { ArrowSize, DrawingChoices, TextSize, Thickness } from './drawing-choices.ts'

const ARROW = TOOLS.arrow.toolkit

const LINE_WIDTHS: Readonly<Record<Thickness, string>> = { thin: '1', medium: '1.75', thick: '3' }
/** The head is as many times as large as the line is wide. */
const ARROWS: Readonly<Record<ArrowSize, { readonly lineWidth: string; readonly markerSize: string }>> = {
  s: { lineWidth: '1.5', markerSize: '5' },
  m: { lineWidth: '2.25', markerSize: '5.5' },
  l: { lineWidth: '3.5', markerSize: '5.5' },
}
export const ARROW_OF: Readonly<Record<Thickness, ArrowSize>> = { thin: 's', medium: 'm', thick: 'l' }

/** In px: in a cell that has the window to itself, and in one of several. */
const TEXT_PX: Readonly<Record<TextSize, readonly [number, number]>> = { small: [12, 11], medium: [14, 12], large: [18, 15] }

export const fontSizeOf = (size: TextSize, isCompact: boolean): string => `${TEXT_PX[size][isCompact ? 1 : 0]}px`

export const textSizeOf = (fontSize: string | undefined): TextSize | undefined =>
  (Object.keys(TEXT_PX) as TextSize[]).find((size) => fontSizeOf(size, false) === fontSize)

export const lineWidthOf = (tool: string, thickness: Thickness): string =>
  tool === ARROW ? ARROWS[ARROW_OF[thickness]].lineWidth : LINE_WIDTHS[thickness]

export const thicknessOf = (tool: string, lineWidth: string): Thickness =>
  (Object.keys(LINE_WIDTHS) as Thickness[]).find((thickness) => lineWidthOf(tool, thickness) === lineWidth) ?? 'medium'

/** The colour and the width that a tool draws with next. */
export function nextLook(tool: string, choices: DrawingChoices): { readonly colorHex: string; readonly lineWidth: string } {
  const own = choices.tools[tool]
  return {
    colorHex: own?.colour ?? choices[toolOfAnnotation(tool)?.colour ?? 'markup'],
    lineWidth: tool === ARROW ? ARROWS[choices.arrowSize].lineWidth : lineWidthOf(tool, own?.thickness ?? choices.thickness),
  }
}

/** Of all that a tool draws, or of a single drawing. */
export function lookStyle({ colorHex, lineWidth }: ReturnType<typeof nextLook>): DrawingStyle {
  const [color, selected] = [rgbText(colorHex), selectionColour(colorHex)]
  return {
    color,
    colorHighlighted: selected,
    colorSelected: selected,
    lineWidth,
    lineDash: '',
    markerSize: Object.values(ARROWS).find((arrow) => arrow.lineWidth === lineWidth)?.markerSize ?? ARROWS.m.markerSize,
    // A dark glow around black would only blur it.
    shadow: colorHex !== '#000000',
    textBoxColor: color,
    textBoxColorHighlighted: selected,
    textBoxColorSelected: selected,
  }
}

export function toolStyle(tool: string, choices: DrawingChoices): DrawingStyle {
  const { isBoxed = false } = toolOfAnnotation(tool) ?? {}
  return {
    ...lookStyle(nextLook(tool, choices)),
    textBoxFontSize: fontSizeOf(choices.textSize, false),
    textBoxBackground: isBoxed ? 'rgba(0, 0, 0, 0.72)' : '',
    textBoxLinkLineWidth: isBoxed ? '2' : '0',
    textBoxLinkLineDash: '',
  }
}

/** Where a viewport's drawings differ from those elsewhere: it may share the window with others, or be a narrow plane. */
export type ViewportLook = 'large' | 'small' | 'plane'

export function viewportStyle(look: ViewportLook, { textSize, areTextsShown }: DrawingChoices): DrawingStyle {
  const textBoxFontSize = fontSizeOf(textSize, look !== 'large')
  // Around no text at all it would be a dark speck.
  const textBoxBackground = areTextsShown ? 'rgba(0, 0, 0, 0.55)' : ''
  return look === 'plane' ? { textBoxFontSize, textBoxBackground, textBoxMargin: '2' } : { textBoxFontSize }
}
