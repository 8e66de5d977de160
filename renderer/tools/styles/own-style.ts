/** The look of a single drawing. It is kept in the drawing and goes where that goes: to another window, away and back. */
import { redrawAnnotations, setAnnotationStyle, type Annotation } from '../../imaging/index.ts'
import { followDrawings, selectedDrawings } from '../drawings/drawings.ts'
import { normalisedHex } from './colour-presets.ts'
import { drawingChoices, type DrawingChoices, type TextSize, type Thickness } from './drawing-choices.ts'
import { fontSizeOf, lineWidthOf, lookStyle, nextLook, textSizeOf, thicknessOf } from './tool-style.ts'

/** In the drawing's data, as `mprMeasureStyle`. */
type AnnotationMeasureStyle = {
  readonly colorHex: string
  readonly lineWidth: string
  /** Without it the text is as large as those around it. */
  readonly textBoxFontSize?: string
}

const toolkitNameOf = ({ metadata }: Annotation) => metadata?.toolName ?? ''

/** Nothing while the drawing looks as all others of its tool. */
function ownStyleOf({ data }: Annotation): AnnotationMeasureStyle | undefined {
  const { colorHex, lineWidth, textBoxFontSize } = (data.mprMeasureStyle ?? {}) as Partial<AnnotationMeasureStyle>
  const colour = normalisedHex(colorHex)
  return colour && lineWidth ? { colorHex: colour, lineWidth, ...(textBoxFontSize && { textBoxFontSize }) } : undefined
}

function showOwnStyle(annotation: Annotation): void {
  const own = ownStyleOf(annotation)
  if (!annotation.annotationUID || !own) return
  const { textBoxFontSize } = own
  setAnnotationStyle(annotation.annotationUID, { ...lookStyle(own), ...(textBoxFontSize && { textBoxFontSize }) })
}

export type Look = { readonly colour: string; readonly thickness: Thickness; readonly textSize: TextSize }

export function lookOf(annotation: Annotation, choices: DrawingChoices): Look {
  const { colorHex, lineWidth, textBoxFontSize }: AnnotationMeasureStyle = ownStyleOf(annotation) ?? nextLook(toolkitNameOf(annotation), choices)
  return {
    colour: colorHex,
    thickness: thicknessOf(toolkitNameOf(annotation), lineWidth),
    textSize: textSizeOf(textBoxFontSize) ?? choices.textSize,
  }
}

export const colourOfDrawing = (annotation: Annotation): string => lookOf(annotation, drawingChoices.getState()).colour

/** For whoever draws it without the toolkit: colours as texts, widths and sizes in px. */
export function styleOfDrawing(annotation: Annotation) {
  const choices = drawingChoices.getState()
  const own = ownStyleOf(annotation) ?? nextLook(toolkitNameOf(annotation), choices)
  const { color, colorSelected, lineWidth, markerSize } = lookStyle(own)
  const { textBoxFontSize: fontSize = fontSizeOf(choices.textSize, false) }: Partial<AnnotationMeasureStyle> = own
  return { color: String(color), selected: String(colorSelected), lineWidth: Number(lineWidth), headLength: Number(lineWidth) * Number(markerSize), fontSize }
}

/** Changes what is named and leaves the rest. */
export function restyle(annotations: readonly Annotation[], { colour, thickness, textSize }: Partial<Look>): void {
  for (const annotation of annotations) {
    const tool = toolkitNameOf(annotation)
    const before: AnnotationMeasureStyle = ownStyleOf(annotation) ?? nextLook(tool, drawingChoices.getState())
    annotation.data.mprMeasureStyle = {
      ...before,
      ...(colour && { colorHex: colour.toUpperCase() }),
      ...(thickness && { lineWidth: lineWidthOf(tool, thickness) }),
      ...(textSize && { textBoxFontSize: fontSizeOf(textSize, false) }),
    } satisfies AnnotationMeasureStyle
    showOwnStyle(annotation)
  }
  // Whoever shows their look reads it again.
  selectedDrawings.setState((drawings) => [...drawings], true)
  redrawAnnotations()
}

followDrawings({
  onBack: showOwnStyle,
  onRemoved: ({ annotationUID }) => annotationUID && setAnnotationStyle(annotationUID),
})
