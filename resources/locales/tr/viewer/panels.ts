export const panels = {
  studiesShort: 'Tetkikler',
  detailsShort: 'Ayrıntılar',
  hideStudies: 'Tetkik listesini gizle',
  showStudies: 'Tetkik listesini göster',
  hideDetails: 'Ayrıntı panelini gizle',
  showDetails: 'Ayrıntı panelini göster',
  pinDetails: 'Ayrıntı panelini sabitle',
  unpinDetails: 'Ayrıntı panelinin sabitlemesini kaldır',
} as const
