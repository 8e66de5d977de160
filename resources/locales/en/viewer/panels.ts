export const panels = {
  studiesShort: 'Studies',
  detailsShort: 'Details',
  hideStudies: 'Hide study list',
  showStudies: 'Show study list',
  hideDetails: 'Hide details panel',
  showDetails: 'Show details panel',
  pinDetails: 'Pin details panel',
  unpinDetails: 'Unpin details panel',
} as const
