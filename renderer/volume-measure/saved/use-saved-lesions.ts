import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { panelsOn } from '../../imaging/index.ts'
import { isEmpty, isSavedShown, withSavedShown, type Lesion, type ShownSaved } from '../../lesions/index.ts'
import { endAll } from '../../ui/index.ts'
import { penIn } from '../draw/pen.ts'
import { leaveLesions } from '../leaving/lesions-to-save.tsx'
import { bringIntoSight, isOnOtherImages, placeOfSaved } from '../results/place-of-saved.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { useCellElement, useLesions, useMeasuredCell, useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import { followSaved, openSaved } from '../saving/open-saved.ts'
import { saves } from '../saving/save-lesions.ts'
import { savedRowState, wayToOpen } from '../saving/saved-rows.ts'

/** In narrower cells the list would cover the panel in which the lesion opens. */
const ROOM_FOR_BOTH_PX = 650

type Panel = { readonly isOpen: boolean; readonly open: () => void }

/** The saved lesions of the study, as far as a cell lists them, shows them on its image and opens them again. */
export function useSavedLesions(panel: Panel) {
  const cell = useMeasuredCell()
  const element = useCellElement()
  const { studyInstanceUID, seriesInstanceUID } = useMeasuredSeries()
  const stack = useStack()
  const { state } = resultsOfStudy(studyInstanceUID)
  const { results } = useStore(state)
  const [isListOpen, setListOpen] = useSavedPanelOwner(cell.viewportId)
  const shown = useLesions(({ shownSaved }) => shownSaved)
  const setShown = (shownSaved: ShownSaved) => cell.lesions.setState({ shownSaved })
  const openIds = useLesions(({ lesions }) => lesions.flatMap(({ drawing, saved }) => (saved && !isEmpty(drawing) ? saved.record.id : [])).join(' '))
  const hiddenIds = useLesions(({ lesions }) => lesions.flatMap(({ isHidden, saved }) => (saved && isHidden ? saved.record.id : [])).join(' '))
  useEffect(() => {
    const follow = () => followSaved(cell)
    follow()
    // A lesion that has been saved elsewhere waits until it is no longer being saved here, or until undo has taken back the
    // unsaved changes.
    return endAll([state.subscribe(follow), saves.subscribe(follow), cell.lesions.subscribe(follow)])
  }, [cell, state])

  const showable = useMemo(
    () => results.filter((record) => savedRowState(record, seriesInstanceUID, stack).canShow),
    [results, seriesInstanceUID, stack],
  )
  const isOpenHere = (id: string) => openIds.split(' ').includes(id)
  const onImage = useMemo(
    () => showable.filter(({ id }) => isSavedShown(shown, id) && !openIds.split(' ').includes(id)),
    [showable, shown, openIds],
  )
  /** Lesions that are open in the cell are drawn until the user hides them, and all others only if he wants to see them. */
  const isVisible = ({ id }: VolumeResultRecord) => (isOpenHere(id) ? !hiddenIds.split(' ').includes(id) : isSavedShown(shown, id))
  const hideOpen = (isHidden: boolean, isMeant: (lesion: Lesion) => boolean) => cell.lesions.setState((list) => ({
    lesions: list.lesions.map((lesion) => (lesion.saved && isMeant(lesion) ? { ...lesion, isHidden } : lesion)),
  }))
  const toggle = (record: VolumeResultRecord) => {
    // A lesion that is drawn may lie on other slices, and one that is open before anybody has chosen its row: the first press leads there.
    const isShownNext = !isVisible(record) || !isSavedShown(shown, record.id) || isOnOtherImages(cell, record)
    if (isOpenHere(record.id)) hideOpen(!isShownNext, ({ saved }) => saved!.record.id === record.id)
    setShown(withSavedShown(shown, record.id, isShownNext))
    if (isShownNext) void goTo(record)
  }
  const showAll = (all: boolean) => {
    setShown({ all, except: new Set() })
    // Nobody can draw on a lesion that he does not see.
    const drawnOn = penIn(cell) ? cell.lesions.getState().activeId : undefined
    hideOpen(!all, ({ id }) => all || id !== drawnOn)
  }
  const goTo = async (record: VolumeResultRecord) => {
    const place = placeOfSaved(cell, record)
    if (place && (await cell.goTo(place))) bringIntoSight(cell, record, panelsOn(cell.viewportId))
  }
  const edit = (record: VolumeResultRecord) => {
    const begin = () => {
      if (!openSaved(cell, record)) return
      if (!panel.isOpen) panel.open()
      if (element && element.clientWidth < ROOM_FOR_BOTH_PX) setListOpen(false)
      void goTo(record)
    }
    if (wayToOpen(record, cell.lesions.getState()).type === 'active') leaveLesions({ cells: [cell], scope: 'active' }, begin)
    else begin()
  }
  return {
    count: results.length,
    isListOpen,
    setListOpen,
    isVisible,
    toggle,
    showAll,
    /** The saved lesions that can be drawn, since the series has all images on which they lie. */
    showable,
    /** Those that the user wants to see, except the ones that are open and therefore drawn anyway. */
    onImage,
    goTo,
    edit,
  }
}

const SAVED_PANEL_OWNER_EVENT = 'orvelle:volume-saved-panel-owner'

/** The list of saved lesions is the same in all cells, so it is open in one cell at most. What it has shown stays on the images. */
function useSavedPanelOwner(viewportId: string): readonly [isOpen: boolean, setOpen: (isOpen: boolean) => void] {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const hear = (event: Event) => (event as CustomEvent<string>).detail !== viewportId && setOpen(false)
    window.addEventListener(SAVED_PANEL_OWNER_EVENT, hear)
    return () => window.removeEventListener(SAVED_PANEL_OWNER_EVENT, hear)
  }, [viewportId])
  return [isOpen, (next) => {
    setOpen(next)
    if (next) window.dispatchEvent(new CustomEvent(SAVED_PANEL_OWNER_EVENT, { detail: viewportId }))
  }]
}
