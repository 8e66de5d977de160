/** Translates what the user has chosen for drawings into the styles of the toolkit. */
import type { DrawingStyle } from '../../imaging/index.ts'
import { toolOfAnnotation, TOOLS } from '../records/tools.ts'
import { rgbText, selectionColour } from './colour-presets.ts'
import type { ArrowSize, DrawingChoices, TextSize, Thickness } from './drawing-choices.ts'

const ARROW = TOOLS.arrow.toolkit

const LINE_WIDTHS: Readonly<Record<Thickness, string>> = { thin: '1', medium: '1.75', thick: '3' }
/** `markerSize` says how many times the arrow's head is as large as its line is wide. */
const ARROWS: Readonly<Record<ArrowSize, { readonly lineWidth: string; readonly markerSize: string }>> = {
  s: { lineWidth: '1.5', markerSize: '5' },
  m: { lineWidth: '2.25', markerSize: '5.5' },
  l: { lineWidth: '3.5', markerSize: '5.5' },
}
export const ARROW_OF: Readonly<Record<Thickness, ArrowSize>> = { thin: 's', medium: 'm', thick: 'l' }

/** The first size in px is for a cell that has the window to itself, the second for one of several cells. */
const TEXT_PX: Readonly<Record<TextSize, readonly [number, number]>> = { small: [12, 11], medium: [14, 12], large: [18, 15] }

export const fontSizeOf = (size: TextSize, isCompact: boolean): string => `${TEXT_PX[size][isCompact ? 1 : 0]}px`

export const textSizeOf = (fontSize: string | undefined): TextSize | undefined =>
  (Object.keys(TEXT_PX) as TextSize[]).find((size) => fontSizeOf(size, false) === fontSize)

export const lineWidthOf = (tool: string, thickness: Thickness): string =>
  tool === ARROW ? ARROWS[ARROW_OF[thickness]].lineWidth : LINE_WIDTHS[thickness]

export const thicknessOf = (tool: string, lineWidth: string): Thickness =>
  (Object.keys(LINE_WIDTHS) as Thickness[]).find((thickness) => lineWidthOf(tool, thickness) === lineWidth) ?? 'medium'

/** Colour and width of a line, as the toolkit and saved drawings write them. */
type ToolkitPaint = { readonly colorHex: string; readonly lineWidth: string }

/** What the tool with this name in the toolkit draws with next. */
export function nextPaint(tool: string, choices: DrawingChoices): ToolkitPaint {
  const own = choices.tools[tool]
  return {
    colorHex: own?.colour ?? choices[toolOfAnnotation(tool)?.colour ?? 'markup'],
    lineWidth: tool === ARROW ? ARROWS[choices.arrowSize].lineWidth : lineWidthOf(tool, own?.thickness ?? choices.thickness),
  }
}

/** The toolkit's style for this paint. It fits a tool, which then draws everything so, and a single drawing. */
export function paintStyle({ colorHex, lineWidth }: ToolkitPaint): DrawingStyle {
  const [color, selected] = [rgbText(colorHex), selectionColour(colorHex)]
  return {
    color,
    colorHighlighted: selected,
    colorSelected: selected,
    lineWidth,
    lineDash: '',
    markerSize: Object.values(ARROWS).find((arrow) => arrow.lineWidth === lineWidth)?.markerSize ?? ARROWS.m.markerSize,
    // The shadow sets lines off from a bright image. It is dark, so it would only blur a black line.
    shadow: colorHex !== '#000000',
    textBoxColor: color,
    textBoxColorHighlighted: selected,
    textBoxColorSelected: selected,
  }
}

export function toolStyle(tool: string, choices: DrawingChoices): DrawingStyle {
  const { isBoxed = false } = toolOfAnnotation(tool) ?? {}
  return {
    ...paintStyle(nextPaint(tool, choices)),
    textBoxFontSize: fontSizeOf(choices.textSize, false),
    textBoxBackground: isBoxed ? 'rgba(0, 0, 0, 0.72)' : '',
    textBoxLinkLineWidth: isBoxed ? '2' : '0',
    textBoxLinkLineDash: '',
  }
}

/** Texts are smaller in a cell that shares the window with others, and closer to the drawings on the narrow planes of MPR. */
export type ViewportKind = 'large' | 'small' | 'plane'

export function viewportStyle(kind: ViewportKind, { textSize, areTextsShown }: DrawingChoices): DrawingStyle {
  const textBoxFontSize = fontSizeOf(textSize, kind !== 'large')
  // The toolkit draws the box even while texts are hidden, and it would then be a dark speck.
  const textBoxBackground = areTextsShown ? 'rgba(0, 0, 0, 0.55)' : ''
  return kind === 'plane' ? { textBoxFontSize, textBoxBackground, textBoxMargin: '2' } : { textBoxFontSize }
}
