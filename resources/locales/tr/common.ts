import type { enCommon } from '../en/common.ts'
import type { Translation } from '../../translation.ts'
import { topBar } from './common/top-bar.ts'
import { theme } from './common/theme.ts'
import { language } from './common/language.ts'
import { emptyStart } from './common/empty-start.ts'
import { scanProgress } from './common/scan-progress.ts'
import { exportProgress } from './common/export-progress.ts'
import { exportErrors } from './common/export-errors.ts'
import { exportFilters } from './common/export-filters.ts'
import { copyImage } from './common/copy-image.ts'
import { scan } from './common/scan.ts'
import { viewer } from './common/viewer.ts'
import { video } from './common/video.ts'
import { ecg } from './common/ecg.ts'
import { document } from './common/document.ts'
import { report } from './common/report.ts'
import { seriesFiles } from './common/series-files.ts'
import { studyBrowser } from './common/study-browser.ts'
import { keyImages } from './common/key-images.ts'
import { statusBar } from './common/status-bar.ts'
import { firstLaunch } from './common/first-launch.ts'
import { help } from './common/help.ts'
import { whatsNewModal } from './common/whats-new-modal.ts'
import { reportProblem } from './common/report-problem.ts'
import { closeRating } from './common/close-rating.ts'
import { about } from './common/about.ts'
import { update } from './common/update.ts'
import { exportModal } from './common/export-modal.ts'
import { leave } from './common/leave.ts'
import { library } from './common/library.ts'
import { cd } from './common/cd.ts'
import { pageFailure } from './common/page-failure.ts'
import { graphicsFailure } from './common/graphics-failure.ts'

export const trCommon: Translation<typeof enCommon> = {
  appName: 'Orvelle',
  slogan: 'DICOM görüntüleri <emphasis>kendi bilgisayarınızda</emphasis>',
  tagline: 'Görüntülerinize kendiniz bakın. Ücretsiz, hesapsız, size özel.',
  topBar,
  theme,
  language,
  emptyStart,
  scanProgress,
  exportProgress,
  exportErrors,
  exportFilters,
  copyImage,
  scan,
  viewer,
  video,
  ecg,
  document,
  report,
  seriesFiles,
  studyBrowser,
  keyImages,
  statusBar,
  firstLaunch,
  help,
  whatsNewModal,
  reportProblem,
  closeRating,
  about,
  update,
  exportModal,
  leave,
  library,
  cd,
  pageFailure,
  graphicsFailure,
}
