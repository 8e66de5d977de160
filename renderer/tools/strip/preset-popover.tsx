import { Bookmark, BookmarkPlus, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import { cellView, windowFromRange } from '../../imaging/index.ts'
import { IconButton, Popover, tooltip } from '../../ui/index.ts'
import {
  addCustomWindowPreset, BUILTIN_CT_WINDOW_PRESETS, loadCustomWindowPresets, MAX_CUSTOM_WINDOW_PRESETS, removeCustomWindowPreset,
} from '../view/ct-window-presets.ts'
import { applyViewportVOI } from '../view/view-actions.ts'
import { StripButton } from './strip-button.tsx'
import styles from './preset-popover.module.css'

type PresetPopoverProps = { readonly viewportId: string; readonly hasWindow: boolean }

/** Offers the windows for CT, and saves the one on screen under a name. */
export function PresetPopover({ viewportId, hasWindow }: PresetPopoverProps) {
  const { t } = useTranslation('viewer')
  const [isOpen, setOpen] = useState(false)
  const [presets, setPresets] = useState(loadCustomWindowPresets)
  const title = t('toolStrip.tools.windowPresets')
  const apply = (preset: VoiWindow) => applyViewportVOI(viewportId, preset)
  return (
    <Popover
      id="viewer-window-preset-popover"
      label={t('toolStrip.presets.title')}
      side="right"
      gap={8}
      width={208}
      open={isOpen && hasWindow}
      onOpenChange={(next) => {
        setPresets(loadCustomWindowPresets())
        setOpen(next && hasWindow)
      }}
      closesOnEscape={false}
      trigger={<StripButton icon={<Bookmark />} text={title} title={title} disabled={!hasWindow} />}
    >
      <div className={styles.presets}>
        <header className={styles.header}>
          <h3>{t('toolStrip.presets.title')}</h3>
          <IconButton label={t('viewport.cancel')} icon={<X />} onClick={() => setOpen(false)} />
        </header>
        <h4 className={styles.heading}>{t('toolStrip.presets.builtin')}</h4>
        <div className={styles.builtin}>
          {BUILTIN_CT_WINDOW_PRESETS.map((preset) => (
            <PresetButton key={preset.id} name={t(`toolStrip.presets.${preset.id}`)} preset={preset} onApply={apply} />
          ))}
        </div>
        <h4 className={styles.heading}>{t('toolStrip.presets.custom')}</h4>
        {presets.length === 0 && <p className={styles.empty}>{t('toolStrip.presets.empty')}</p>}
        <ul role="list" className={styles.saved}>
          {presets.map((preset) => (
            <li key={preset.id}>
              <PresetButton name={preset.name} preset={preset} onApply={apply} />
              <IconButton
                label={t('toolStrip.presets.delete')}
                icon={<Trash2 />}
                onClick={() => setPresets(removeCustomWindowPreset(loadCustomWindowPresets(), preset.id))}
              />
            </li>
          ))}
        </ul>
        <SaveRow
          onSave={(name) => {
            const range = cellView(viewportId)?.presentation().range
            if (!range) return undefined
            // The list is read again because another cell or window may have saved presets since it was opened.
            const added = addCustomWindowPreset(loadCustomWindowPresets(), name, windowFromRange(range))
            setPresets(added.presets)
            return added.error
          }}
        />
      </div>
    </Popover>
  )
}

type PresetButtonProps = { readonly name: string; readonly preset: VoiWindow; readonly onApply: (preset: VoiWindow) => void }

function PresetButton({ name, preset, onApply }: PresetButtonProps) {
  const { t } = useTranslation('viewer')
  return (
    <button type="button" className={styles.preset} onClick={() => onApply(preset)} {...tooltip(t('toolStrip.presets.apply'))}>
      <span className={styles.name}>{name}</span>
      <span className={styles.window}>{`${preset.wl}/${preset.ww}`}</span>
    </button>
  )
}

type SaveError = ReturnType<typeof addCustomWindowPreset>['error']

function SaveRow({ onSave }: { readonly onSave: (name: string) => SaveError }) {
  const { t } = useTranslation('viewer')
  const [name, setName] = useState('')
  const [error, setError] = useState<SaveError>()
  const save = () => {
    const failure = onSave(name)
    setError(failure)
    if (!failure) setName('')
  }
  return (
    <form
      className={styles.save}
      onSubmit={(event) => {
        event.preventDefault()
        save()
      }}
    >
      <input
        type="text"
        maxLength={32}
        value={name}
        placeholder={t('toolStrip.presets.saveHint')}
        aria-label={t('toolStrip.presets.saveName')}
        aria-invalid={error !== undefined}
        onChange={(event) => {
          setName(event.target.value)
          setError(undefined)
        }}
      />
      <IconButton label={t('toolStrip.presets.save')} icon={<BookmarkPlus />} disabled={!name.trim()} onClick={save} />
      {error && (
        <p role="alert" className={styles.error}>
          {t(`toolStrip.presets.${error}`, { max: MAX_CUSTOM_WINDOW_PRESETS })}
        </p>
      )}
    </form>
  )
}
