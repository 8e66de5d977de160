import { installHost } from '../../../tests/host-stub.ts'
import { beforeEach, expect, it } from 'vitest'
import {
  changeLeftRailMode, fitPanelsTo, panelState, setLeftRailExpanded, storedPanelState, toggleDetailsPanel,
  toggleDetailsPanelPin, toggleStudyPanel,
} from './panel-state.ts'

const restart = () => panelState.setState(storedPanelState(), true)

beforeEach(() => {
  installHost()
  localStorage.clear()
  restart()
})

it('starts with the studies and without the details', () => {
  expect(panelState.getState()).toEqual({
    leftRailMode: 'studies', leftRailExpanded: true, studyPanelOpen: true, detailsPanelOpen: false, detailsPanelPinned: false,
  })
})

it('keeps the details open over a restart only when they are pinned', () => {
  toggleDetailsPanel()
  restart()
  expect(panelState.getState().detailsPanelOpen).toBe(false)
  toggleDetailsPanel()
  toggleDetailsPanelPin()
  restart()
  expect(panelState.getState().detailsPanelOpen).toBe(true)
})

it('opens both panels once that an earlier version had closed', () => {
  localStorage.clear()
  localStorage.setItem('orvelle-panel-studies', '0')
  localStorage.setItem('orvelle-panel-details', '0')
  restart()
  expect(panelState.getState().studyPanelOpen).toBe(true)
  toggleStudyPanel()
  restart()
  expect(panelState.getState().studyPanelOpen).toBe(false)
})

it('shows a chosen mode although the panel was closed', () => {
  toggleStudyPanel()
  changeLeftRailMode('history')
  expect(panelState.getState()).toMatchObject({ studyPanelOpen: true, leftRailMode: 'history' })
})

it('makes room for a cramped layout and takes it back afterwards, also at the next start', () => {
  toggleDetailsPanel()
  toggleDetailsPanelPin()
  fitPanelsTo('2x2', '1x1')
  fitPanelsTo('1x3', '2x2')
  expect(panelState.getState()).toMatchObject({ detailsPanelOpen: false, leftRailExpanded: false })
  toggleDetailsPanel()
  toggleDetailsPanel()
  fitPanelsTo('2x1', '1x3')
  expect(panelState.getState()).toMatchObject({ detailsPanelOpen: true, leftRailExpanded: true })
  restart()
  expect(panelState.getState().detailsPanelOpen).toBe(true)
})

it('leaves folded what the user folded in a cramped layout', () => {
  fitPanelsTo('2x2', '1x1')
  setLeftRailExpanded(true)
  setLeftRailExpanded(false)
  fitPanelsTo('1x1', '2x2')
  expect(panelState.getState().leftRailExpanded).toBe(false)
})
