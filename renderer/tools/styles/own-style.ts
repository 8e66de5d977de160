/** Colour, width and text size of a single drawing. They are part of the drawing's data, so that undo and redo keep them. */
import { allAnnotations, drawnOn, redrawAnnotations, setAnnotationStyle, type Annotation } from '../../imaging/index.ts'
import { beginChange, followDrawings, history, recordOwnStep, selectedDrawings } from '../drawings/drawings.ts'
import { normalisedHex } from './colour-presets.ts'
import { choose, drawingChoices, restoreChoices, type DrawingChoices, type TextSize, type Thickness } from './drawing-choices.ts'
import { fontSizeOf, lineWidthOf, nextPaint, paintStyle, textSizeOf, thicknessOf } from './tool-style.ts'

/** This is stored in a drawing's data under the name `mprMeasureStyle`. */
type AnnotationMeasureStyle = {
  readonly colorHex: string
  readonly lineWidth: string
  /** If it is absent, the text has the size that was chosen for all drawings. */
  readonly textBoxFontSize?: string
}

const toolkitNameOf = ({ metadata }: Annotation) => metadata?.toolName ?? ''

/** The style that a drawing was given by itself. Answers undefined while it has the style of its tool. */
function ownStyleOf({ data }: Annotation): AnnotationMeasureStyle | undefined {
  const { colorHex, lineWidth, textBoxFontSize } = (data.mprMeasureStyle ?? {}) as Partial<AnnotationMeasureStyle>
  const colour = normalisedHex(colorHex)
  return colour && lineWidth ? { colorHex: colour, lineWidth, ...(textBoxFontSize && { textBoxFontSize }) } : undefined
}

function showOwnStyle(annotation: Annotation): void {
  const own = ownStyleOf(annotation)
  if (!annotation.annotationUID || !own) return
  const { textBoxFontSize } = own
  setAnnotationStyle(annotation.annotationUID, { ...paintStyle(own), ...(textBoxFontSize && { textBoxFontSize }) })
}

export type Paint = { readonly colour: string; readonly thickness: Thickness; readonly textSize: TextSize }

export function paintOf(annotation: Annotation, choices: DrawingChoices): Paint {
  const { colorHex, lineWidth, textBoxFontSize }: AnnotationMeasureStyle = ownStyleOf(annotation) ?? nextPaint(toolkitNameOf(annotation), choices)
  return {
    colour: colorHex,
    thickness: thicknessOf(toolkitNameOf(annotation), lineWidth),
    textSize: textSizeOf(textBoxFontSize) ?? choices.textSize,
  }
}

export const colourOfDrawing = (annotation: Annotation): string => paintOf(annotation, drawingChoices.getState()).colour

/** The style of a drawing for views that draw it without the toolkit. Widths and sizes are in px. */
export function styleOfDrawing(annotation: Annotation) {
  const choices = drawingChoices.getState()
  const own = ownStyleOf(annotation) ?? nextPaint(toolkitNameOf(annotation), choices)
  const { color, colorSelected, lineWidth, markerSize } = paintStyle(own)
  const { textBoxFontSize: fontSize = fontSizeOf(choices.textSize, false) }: Partial<AnnotationMeasureStyle> = own
  return { color: String(color), selected: String(colorSelected), lineWidth: Number(lineWidth), headLength: Number(lineWidth) * Number(markerSize), fontSize }
}

/** Gives the drawings a style of their own. Only what is named changes. */
export function restyle(annotations: readonly Annotation[], { colour, thickness, textSize }: Partial<Paint>): void {
  for (const annotation of annotations) {
    const tool = toolkitNameOf(annotation)
    const before: AnnotationMeasureStyle = ownStyleOf(annotation) ?? nextPaint(tool, drawingChoices.getState())
    annotation.data.mprMeasureStyle = {
      ...before,
      ...(colour && { colorHex: colour.toUpperCase() }),
      ...(thickness && { lineWidth: lineWidthOf(tool, thickness) }),
      ...(textSize && { textBoxFontSize: fontSizeOf(textSize, false) }),
    } satisfies AnnotationMeasureStyle
    showOwnStyle(annotation)
  }
  // A new list makes the panels read the colours and widths of the selected drawings again.
  selectedDrawings.setState((drawings) => [...drawings], true)
  redrawAnnotations()
}

/** While the user moves about in the system's colour dialog, new colours follow each other faster than this. */
const SAME_CHOICE_MS = 500
let lastChoice = { drawings: '', at: 0, step: history.getState().undo.at(-1) }

const newestStep = () => history.getState().undo.at(-1)

/** Makes one step for undo of choices for the same drawings that follow each other fast. `begin` answers what records the step. */
function asOneStep(drawings: string, begin: () => () => void, change: () => void): void {
  const goesOn = drawings === lastChoice.drawings && newestStep() === lastChoice.step && performance.now() - lastChoice.at < SAME_CHOICE_MS
  const finish = goesOn ? undefined : begin()
  change()
  finish?.()
  lastChoice = { drawings, at: performance.now(), step: newestStep() }
}

/** The same as a step for undo. */
export const restyleByHand = (annotations: readonly Annotation[], paint: Partial<Paint>): void =>
  asOneStep(annotations.map(({ annotationUID }) => annotationUID).join(), () => beginChange(annotations), () => restyle(annotations, paint))

/** Chooses for all drawings, old and new. That is a step for undo if there are any. */
export function chooseByHand(change: Partial<DrawingChoices>): void {
  const imagesBeneath = () => allAnnotations().flatMap((annotation) => drawnOn(annotation) ?? [])
  const backTo = (choices: DrawingChoices) => () => {
    const now = drawingChoices.getState()
    restoreChoices(choices)
    return backTo(now)
  }
  const begin = () => {
    const before = drawingChoices.getState()
    return () => {
      const isOther = JSON.stringify(before) !== JSON.stringify(drawingChoices.getState())
      if (isOther && imagesBeneath().length > 0) recordOwnStep(imagesBeneath(), backTo(before), () => imagesBeneath().length > 0)
    }
  }
  asOneStep(`all: ${Object.keys(change).join()}`, begin, () => choose(change))
}

followDrawings({
  onBack: showOwnStyle,
  onRemoved: ({ annotationUID }) => annotationUID && setAnnotationStyle(annotationUID),
})
