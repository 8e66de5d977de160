import { useState } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { EmptyStartSupport } from '../../dialogs/index.ts'
import { Wordmark } from '../../splash/index.ts'
import { Button, tooltip } from '../../ui/index.ts'
import {
  listedSeries, pickCd, pickDicomFile, pickFolder, pickZip, scanSession, useScanSession, whyNotShown,
} from '../../session/index.ts'
import { SOURCE_ICONS } from './source-icons.ts'
import styles from './start-screen.module.css'

/** What the window shows as long as no series is on screen. */
export function StartScreen() {
  const { t } = useTranslation()
  // At the very first this screen appears with a delay. It should not flash up before a study with which the program
  // was started.
  const [mayBeBrief] = useState(() => scanSession.getState().epoch === 0)
  const canChoose = useScanSession(({ index }) => index !== null && [...listedSeries(index).values()].some(({ series }) => !whyNotShown(series)))
  return (
    <div className={styles.screen} data-late={mayBeBrief || undefined}>
      <div className={styles.block}>
        <h1>
          <Trans i18nKey="slogan" components={{ emphasis: <em /> }} />
        </h1>
        <div className={styles.sign}>
          <Wordmark />
        </div>
        <p className={styles.about}>
          {t('tagline')}
          <br />
          {t('emptyStart.subtitle')}
          <br />
          {t('emptyStart.privacyLine1')}
        </p>
        {canChoose ? <p className={styles.choose}>{t('emptyStart.selectSeries')}</p> : <WaysToOpen />}
      </div>
      <EmptyStartSupport />
    </div>
  )
}

function WaysToOpen() {
  const { t } = useTranslation()
  const hasFoundNothing = useScanSession(({ scanStatus }) => scanStatus === 'done')
  return (
    <>
      <div className={styles.actions}>
        <Button variant="primary" icon={<SOURCE_ICONS.folder />} onClick={() => void pickFolder()}>
          {t('emptyStart.openFolder')}
        </Button>
        <Button icon={<SOURCE_ICONS.file />} onClick={() => void pickDicomFile()}>
          {t('emptyStart.openDicomFile')}
        </Button>
        <Button icon={<SOURCE_ICONS.zip />} onClick={() => void pickZip()}>
          {t('emptyStart.openZipFolder')}
        </Button>
        <Button icon={<SOURCE_ICONS.cd />} {...tooltip(t('emptyStart.openCdDvdTitle'))} onClick={() => void pickCd()}>
          {t('emptyStart.openCdDvd')}
        </Button>
      </div>
      <p role="status" className={hasFoundNothing ? styles.found : styles.hint}>
        {t(hasFoundNothing ? 'studyBrowser.noStudies' : 'emptyStart.dragHint')}
      </p>
    </>
  )
}
